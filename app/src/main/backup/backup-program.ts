/*
 * Does the one piece of work its thread was started with and posts a message at the end; a copy
 * also posts one earlier, once it has connected.
 */
import { parentPort, workerData } from 'node:worker_threads'
import { type BackupToWrite, createBackupArchive } from './archive.ts'
import { copyStore, type StoreCopy } from './copy-store.ts'
import { type BackupToStage, readBackup } from './read-backup.ts'

/* The program of a thread that does one of these and ends. */

export type BackupWork =
  { readonly copy: StoreCopy } | { readonly write: BackupToWrite } | { readonly read: BackupToStage }

const answer = (text = '') => parentPort?.postMessage(text)

// A failure here ends the thread with an error, with which answerOf fails.
answer(await done(workerData))

async function done(work: BackupWork): Promise<string | undefined> {
  if ('read' in work) return readBackup(work.read)
  if ('copy' in work) await copyStore(work.copy, answer)
  else await createBackupArchive(work.write)
}
