import type { Db } from '@tolvane/core/db/store.ts'
import { answerOf, startThread } from './backup-thread.ts'
import { STAGE, tidyLog } from './copy-store.ts'

const MAX_STILL_MS = 1000
const BUSY = 'The local store is busy. Wait for the current sync to finish and try again.'

/** Has a thread copy the open store. This one may write in it all the while, but for the moment in which that begins. */
export async function takeSnapshot(db: Db, storeKey: string, snapshot: string): Promise<void> {
  const stage = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT))
  const pages = db.pragma('wal_autocheckpoint', { simple: true })
  db.pragma('wal_autocheckpoint = 0') // the log is the thread's to tidy: after the copy, that takes too long for this one
  const thread = startThread({ copy: { databasePath: db.name, storeKey, snapshot, stage } })
  try {
    await answerOf(thread) // it has connected
    standStill(db, stage)
    await answerOf(thread)
  } finally {
    await thread.terminate()
    if (db.open) db.pragma(`wal_autocheckpoint = ${pages}`)
  }
}

function standStill(db: Db, stage: Int32Array): void {
  const { busy, log, checkpointed } = tidyLog(db)
  if (busy !== 0 || checkpointed < log) throw new Error(BUSY)
  Atomics.store(stage, 0, STAGE.beginning)
  Atomics.notify(stage, 0)
  if (Atomics.wait(stage, 0, STAGE.beginning, MAX_STILL_MS) === 'timed-out') throw new Error(BUSY)
}
