import path from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { connectToStore, type Db } from '@tolvane/core/db/store.ts'
import { storeState } from '@tolvane/core/db/store-state.ts'
import { readFrom, removeFiles, writeNew } from './backup-files.ts'

export interface StoreCopy {
  readonly databasePath: string
  readonly storeKey: string
  readonly snapshot: string
}

const SNAPSHOT = 'backup.snapshot-'
const MAX_ATTEMPTS = 100
const ATTEMPT_EVERY_MS = 20
const FEW_PAGES = 1000

export function snapshotIn(folder: string): string {
  return path.join(folder, `${SNAPSHOT}${process.pid}.db`)
}

/** Copies the store as it is at one moment, while others go on writing in it. */
export async function copyStore({ databasePath, storeKey, snapshot }: StoreCopy): Promise<void> {
  removeFiles(path.join(path.dirname(snapshot), SNAPSHOT))
  const db = connectToStore({ file: databasePath, key: storeKey })
  try {
    await holdStill(db)
    await writeNew(snapshot, readFrom(databasePath))
    db.exec('COMMIT')
    tidyUp(db)
  } finally {
    db.close()
  }
}

/**
 * Begins a transaction during which the database file is complete and stays as it is. What others write goes to the store's
 * log, and the engine moves nothing from there into the file that this transaction doesn't see.
 *
 * It takes no lock that a writer needs: in the middle of a transaction, a writer doesn't wait for one but fails.
 */
async function holdStill(db: Db): Promise<void> {
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
    const before = storeState(db)
    const { busy, log, checkpointed } = tidyLog(db)
    const isLogEmpty = busy === 0 && checkpointed === log
    db.exec('BEGIN')
    if (storeState(db) === before && isLogEmpty) return // and that was the first read, with which the transaction begins
    db.exec('COMMIT')
    await setTimeout(ATTEMPT_EVERY_MS)
  }
  throw new Error('The local store is busy. Wait for the current sync to finish and try again.')
}

/** Much may have come in meanwhile. Whoever writes next would else have to move all of it into the file. */
function tidyUp(db: Db): void {
  let moved = 0
  for (let pages = Number.POSITIVE_INFINITY; pages > FEW_PAGES; ) {
    const { checkpointed } = tidyLog(db)
    pages = checkpointed - moved
    moved = checkpointed
  }
}

/** Moves what the log has into the database file, as far as nobody reads it. Writers go on meanwhile. */
function tidyLog(db: Db) {
  const [outcome] = db.pragma('wal_checkpoint(PASSIVE)') as [{ busy: number; log: number; checkpointed: number }]
  return outcome
}
