import path from 'node:path'
import { connectToStore, type Db } from '@tolvane/core/db/store.ts'
import { readFrom, removeFiles, writeNew } from './backup-files.ts'

export interface StoreCopy {
  readonly databasePath: string
  readonly storeKey: string
  /** The path of the copy. */
  readonly snapshot: string
  /** One number, shared with the thread that writes in the store. */
  readonly stage: Int32Array
}

/** In their order. The writer stands still only during the second. */
export const STAGE = { connecting: 0, beginning: 1, copying: 2 }

const SNAPSHOT = 'backup.snapshot-'
const FEW_PAGES = 1000

export function snapshotIn(folder: string): string {
  return path.join(folder, `${SNAPSHOT}${process.pid}.db`)
}

export function removeSnapshots(folder: string): void {
  removeFiles(path.join(folder, SNAPSHOT))
}

/**
 * Copies the store as it is at one moment, while another thread goes on writing in it.
 *
 * What is written goes to the store's log first. The engine moves nothing from there into the database file that a
 * transaction doesn't see. So once a transaction has begun with an empty log, the file is whole and stays as it is.
 */
export async function copyStore(
  { databasePath, storeKey, snapshot, stage }: StoreCopy,
  onConnected: () => void,
): Promise<void> {
  removeSnapshots(path.dirname(snapshot))
  const db = connectToStore({ file: databasePath, key: storeKey })
  try {
    tidyUp(db) // which leaves little for the writer
    onConnected()
    Atomics.wait(stage, 0, STAGE.connecting)
    db.exec('BEGIN')
    db.prepare('SELECT count(*) FROM sqlite_master').get() // it begins with the first read
    Atomics.store(stage, 0, STAGE.copying)
    Atomics.notify(stage, 0)
    await writeNew(snapshot, readFrom(databasePath))
    db.exec('COMMIT')
    tidyUp(db)
  } finally {
    db.close()
  }
}

/** Moves the log into the file until little is left, although more comes in meanwhile. */
function tidyUp(db: Db): void {
  let moved = 0
  for (let pages = Number.POSITIVE_INFINITY; pages > FEW_PAGES; ) {
    const { checkpointed } = tidyLog(db)
    pages = checkpointed - moved
    moved = checkpointed
  }
}

/** Moves what the log has into the file, as far as nobody reads it. Nobody has to wait for this. */
export function tidyLog(db: Db) {
  const [outcome] = db.pragma('wal_checkpoint(PASSIVE)') as [{ busy: number; log: number; checkpointed: number }]
  return outcome
}
