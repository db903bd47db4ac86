import { existsSync, readFileSync, rmSync } from 'node:fs'
import path from 'node:path'
import { isRecord } from '@tolvane/core/stored-json.ts'
import { writePrivateFile } from '../secrets/private-file.ts'
import { KEY_FILES } from '../secrets/secrets.ts'
import { removeFiles } from './backup-files.ts'

const PENDING = 'restore.pending.'

export interface RestoreMarker {
  readonly version: 1
  /** The name that the sealed key takes among the user's files. */
  readonly keyFileName: string
  /** Of the recovery copies. From when it is there, the files are changing places. */
  readonly stamp?: string
}

/** A backup that lies beside the store to take its place at the next start. It counts only once its marker is there. */
export class StagedRestore {
  readonly db: string
  readonly key: string
  readonly #marker: string
  readonly #folder: string

  constructor(folder: string) {
    this.#folder = folder
    this.db = path.join(folder, `${PENDING}db`)
    this.key = path.join(folder, `${PENDING}key`)
    this.#marker = path.join(folder, `${PENDING}json`)
  }

  exists(): boolean {
    return existsSync(this.#marker)
  }

  /** The database is whole and in its place by now. */
  complete(key: { readonly fileName: string; readonly blob: Buffer }): void {
    writePrivateFile(this.key, key.blob)
    this.#mark({ version: 1, keyFileName: key.fileName })
  }

  /** Fails when it can't take the store's place. One that was interrupted while it did so goes on with the same stamp. */
  begin(now: Date): Required<RestoreMarker> {
    const marker = readMarker(this.#marker)
    if (marker.stamp === undefined && !this.#isComplete()) throw new Error('The staged restore is incomplete.')
    const begun = { ...marker, stamp: marker.stamp ?? now.toISOString().replaceAll(/[:.]/g, '-') }
    this.#mark(begun)
    return begun
  }

  /** The marker goes first: without it, nobody takes what is left for a restore. */
  discard(): void {
    rmSync(this.#marker, { force: true })
    removeFiles(path.join(this.#folder, PENDING))
  }

  /** A store without any key is already the restored one, and needs the staged key. */
  #isComplete(): boolean {
    const hasKey = KEY_FILES.some((name) => existsSync(path.join(this.#folder, name)))
    return existsSync(this.key) && (existsSync(this.db) || !hasKey)
  }

  #mark(marker: RestoreMarker): void {
    writePrivateFile(this.#marker, JSON.stringify(marker))
  }
}

function readMarker(file: string): RestoreMarker {
  let stored: unknown
  try {
    stored = JSON.parse(readFileSync(file, 'utf8'))
  } catch (cause) {
    throw new Error('The staged restore marker is unreadable.', { cause })
  }
  if (!isMarker(stored)) throw new Error('The staged restore marker is invalid.')
  return stored
}

/** Its texts become names of files, so none may lead elsewhere. */
function isMarker(stored: unknown): stored is RestoreMarker {
  if (!isRecord(stored) || stored.version !== 1) return false
  const { keyFileName, stamp = '' } = stored
  return KEY_FILES.some((name) => name === keyFileName) && typeof stamp === 'string' && /^[\dTZ-]*$/.test(stamp)
}
