import { rmSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import { connectToStore, type Db } from '@tolvane/core/db/store.ts'
import { storeState } from '@tolvane/core/db/store-state.ts'
import { type BackupToWrite, createBackupArchive } from './archive.ts'
import { readFrom, removeFiles, writeNew } from './backup-files.ts'

export interface StoreBackup extends BackupToWrite {
  /** Where a copy of the store lies meanwhile. The number of the process and ".db" come behind it. */
  readonly snapshot: string
}

const FEW_PAGES = 1000
const MAX_ATTEMPTS = 100
const ATTEMPT_EVERY_MS = 20

/** Backs up the store as it is at one moment, while others go on writing in it. */
export async function writeBackup({ snapshot, ...backup }: StoreBackup): Promise<void> {
  removeFiles(snapshot)
  const copy = `${snapshot}${process.pid}.db`
  try {
    await copyStore(backup, copy)
    await createBackupArchive({ ...backup, databasePath: copy })
  } finally {
    rmSync(copy, { force: true })
  }
}

async function copyStore({ databasePath, storeKey }: BackupToWrite, copy: string): Promise<void> {
  const db = connectToStore({ file: databasePath, key: storeKey })
  try {
    await holdStill(db)
    await writeNew(copy, readFrom(databasePath))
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

/** Much has come in meanwhile, and whoever writes next would have to move all of it into the file first. */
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
