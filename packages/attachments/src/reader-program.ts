import { isMainThread, parentPort, Worker } from 'node:worker_threads'
import { fileText } from './file-text.ts'

/*
 * The program of the process that reads files. It answers one after the other, while a second thread keeps watch: the
 * libraries take long steps, during which no timer of the first would fire.
 */

export interface ReadingLimits {
  readonly timeMs: number
  readonly memoryBytes: number
}

export interface FileToRead {
  readonly filename: string
  readonly bytes: Uint8Array
  readonly limits: ReadingLimits
}

export interface Answer {
  /** Null when the file could not be read. */
  readonly text: string | null
  readonly failure: string
  /** What the process holds after this file. */
  readonly memoryBytes: number
}

const WATCH_EVERY_MS = 100

if (isMainThread) readFiles()
else keepWatch()

function readFiles(): void {
  const watch = new Worker(new URL(import.meta.url))
  watch.unref()
  process.on('message', async ({ filename, bytes, limits }: FileToRead) => {
    watch.postMessage(limits)
    const outcome = await fileText(filename, bytes, 0).then(
      (text) => ({ text, failure: '' }),
      (error) => ({ text: null, failure: error instanceof Error ? error.message : '' }),
    )
    watch.postMessage(null)
    process.send?.({ ...outcome, memoryBytes: process.memoryUsage.rss() } satisfies Answer)
  })
}

function keepWatch(): void {
  let limits: ReadingLimits | null = null
  let startedAt = 0
  parentPort?.on('message', (current: ReadingLimits | null) => {
    limits = current
    startedAt = performance.now()
  })
  setInterval(() => {
    if (!limits) return
    const isTooMuch = performance.now() - startedAt > limits.timeMs || process.memoryUsage.rss() > limits.memoryBytes
    if (isTooMuch) process.kill(process.pid, 'SIGKILL')
  }, WATCH_EVERY_MS)
}
