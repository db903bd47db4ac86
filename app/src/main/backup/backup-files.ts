import { createReadStream, createWriteStream, type ReadStream, readdirSync, rmSync, type WriteStream } from 'node:fs'
import path from 'node:path'

const CHUNK = { highWaterMark: 1024 * 1024 }

export function readFrom(file: string, range: { readonly start?: number; readonly end?: number } = {}): ReadStream {
  return createReadStream(file, { ...range, ...CHUNK })
}

/** A new file for its owner alone. All of it is on disk before anybody hears that it is written. */
export function writeNew(file: string): WriteStream {
  return createWriteStream(file, { flags: 'wx', mode: 0o600, flush: true, ...CHUNK })
}

/** Removes every file whose path begins so: a process that was killed leaves its own behind, under its own number. */
export function removeFiles(beginning: string): void {
  const folder = path.dirname(beginning)
  for (const name of readdirSync(folder)) {
    if (name.startsWith(path.basename(beginning))) rmSync(path.join(folder, name), { force: true })
  }
}
