import { appendFileSync, closeSync, mkdirSync, openSync, renameSync, statSync } from 'node:fs'
import path from 'node:path'

const MAX_BYTES = 5 * 1024 * 1024

/**
 * A file that lines are added to. Past its limit it moves aside and a new one begins; one previous file is kept. It
 * never fails: a disk that takes nothing costs lines, not the process.
 */
export class LogFile {
  readonly #file: string
  #descriptor: number | null = null
  #bytes = 0

  constructor(file: string) {
    this.#file = file
  }

  append(line: string): void {
    const bytes = Buffer.byteLength(line)
    try {
      if (this.#bytes + bytes > MAX_BYTES) this.#close()
      this.#descriptor ??= this.#open(bytes)
      // Written at once: the last line before an exit or a crash is the one that people look for.
      appendFileSync(this.#descriptor, line)
      this.#bytes += bytes
    } catch {
      this.#close() // the next line tries again
    }
  }

  #open(bytesToCome: number): number {
    mkdirSync(path.dirname(this.#file), { recursive: true })
    this.#bytes = statSync(this.#file, { throwIfNoEntry: false })?.size ?? 0
    if (this.#bytes + bytesToCome > MAX_BYTES) this.#moveAside()
    return openSync(this.#file, 'a')
  }

  #moveAside(): void {
    this.#bytes = 0
    try {
      renameSync(this.#file, `${this.#file}.1`)
    } catch {
      // Some systems rename no file that is open elsewhere. It grows on, and is tried again that many bytes later.
    }
  }

  #close(): void {
    const descriptor = this.#descriptor
    this.#descriptor = null
    try {
      if (descriptor !== null) closeSync(descriptor)
    } catch {
      // It is gone already.
    }
  }
}
