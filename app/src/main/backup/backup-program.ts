import { parentPort, workerData } from 'node:worker_threads'
import { readBackup, type StagedBackup } from './read-backup.ts'
import { type StoreBackup, writeBackup } from './write-backup.ts'

/* The program of a thread that does one of these and ends. */

export type BackupWork = { readonly write: StoreBackup } | { readonly read: StagedBackup }

const work: BackupWork = workerData
parentPort?.postMessage(await ('write' in work ? writeBackup(work.write) : readBackup(work.read)))
