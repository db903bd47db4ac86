import { createReadStream, type ReadStream, readdirSync, rmSync } from 'node:fs'
import { open } from 'node:fs/promises'
import path from 'node:path'

const CHUNK_BYTES = 1024 * 1024
const FLUSH_EVERY_BYTES = 32 * CHUNK_BYTES

export function readFrom(file: string, range: { readonly start?: number; readonly end?: number } = {}): ReadStream {
  return createReadStream(file, { ...range, highWaterMark: CHUNK_BYTES })
}

/**
 * Makes a file for its owner alone, and ends when all of it is on disk. It is flushed little by little: with gigabytes
 * waiting, the store's next flush would have to wait for them too, and the whole application with it.
 */
export async function writeNew(file: string, content: AsyncIterable<Uint8Array>): Promise<void> {
  await using target = await open(file, 'wx', 0o600)
  let waitingBytes = 0
  for await (const chunk of content) {
    await target.writeFile(chunk) // behind what is there
    waitingBytes += chunk.length
    if (waitingBytes < FLUSH_EVERY_BYTES) continue
    await target.datasync()
    waitingBytes = 0
  }
  await target.sync()
}

/** Removes every file whose path begins so: a process that was killed leaves its own behind, under its own number. */
export function removeFiles(beginning: string): void {
  const folder = path.dirname(beginning)
  for (const name of readdirSync(folder)) {
    if (name.startsWith(path.basename(beginning))) rmSync(path.join(folder, name), { force: true })
  }
}
