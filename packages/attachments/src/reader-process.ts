import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { createRequire } from 'node:module'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Answer, FileToRead, ReadingLimits } from './reader-program.ts'

/** In the build the program lies beside this module as well, as JavaScript. */
const PROGRAM = new URL(`reader-program${path.extname(import.meta.url)}`, import.meta.url)

const LIBRARIES = path.join(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'), '../..')

/** The largest workbooks that the readers accept take 2 seconds and 0.8 GB. */
const LIMITS: ReadingLimits = { timeMs: 30_000, memoryBytes: 2 * 1024 ** 3 }

const MAX_IDLE_MS = 10_000
const MAX_IDLE_BYTES = 400 * 1024 ** 2

interface Running {
  readonly child: ChildProcess
  readonly ended: AbortSignal
}

/**
 * Reads files in a process of its own. The libraries stop everything else for seconds, and two kilobytes of PDF can
 * unpack to gigabytes: here that ends the reader at worst, and the next file gets a new one.
 */
export class FileReaderProcess {
  readonly #limits: ReadingLimits
  #running: Running | null = null
  #idling: NodeJS.Timeout | undefined
  #lastReading: Promise<unknown> = Promise.resolve()

  constructor(limits = LIMITS) {
    this.#limits = limits
  }

  /** Gives the file's text, or fails. One file at a time, so that only one takes memory. */
  read(filename: string, bytes: Uint8Array): Promise<string> {
    const reading = this.#lastReading.then(() => this.#readNow({ filename, bytes, limits: this.#limits }))
    this.#lastReading = reading.catch(() => {})
    return reading
  }

  async #readNow(file: FileToRead): Promise<string> {
    clearTimeout(this.#idling)
    const { text, failure, memoryBytes } = await this.#answerTo(file)
    // What one file leaves behind must not count against the next.
    if (memoryBytes > MAX_IDLE_BYTES) this.#end()
    else this.#idling = setTimeout(() => this.#end(), MAX_IDLE_MS).unref()
    if (text === null) throw new Error(failure)
    return text
  }

  /** Fails when the process ends without an answer. */
  async #answerTo(file: FileToRead): Promise<Answer> {
    if (!this.#running || this.#running.ended.aborted) this.#running = start()
    const { child, ended } = this.#running
    child.ref()
    child.channel?.ref()
    try {
      child.send(file)
      const [answer]: Answer[] = await once(child, 'message', { signal: ended })
      return answer
    } finally {
      child.unref() // idle, it keeps nobody from ending
      child.channel?.unref()
    }
  }

  #end(): void {
    this.#running?.child.kill()
    this.#running = null
  }
}

function start(): Running {
  const child = startShutIn(fileURLToPath(PROGRAM))
  const ending = new AbortController()
  child.once('exit', () => ending.abort())
  child.on('error', () => ending.abort())
  return { child, ended: ending.signal }
}

/**
 * Whatever a file might make a library do, it can't write, load machine code or start a program. All that it sees of the
 * machine is our own code, around the program, and the libraries.
 */
export function startShutIn(program: string): ChildProcess {
  const reading = [path.join(program, '../../..'), LIBRARIES].map((folder) => `--allow-fs-read=${folder}`)
  return spawn(process.execPath, ['--permission', '--allow-worker', ...reading, program], {
    env: {},
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'], // what the libraries print may name what is in the file
    serialization: 'advanced',
    windowsHide: true,
  })
}
