import { once } from 'node:events'
import path from 'node:path'
import { Worker } from 'node:worker_threads'
import type { BackupWork } from './backup-program.ts'

/** In the build the program lies beside this module as well, as JavaScript. */
const PROGRAM = new URL(`backup-program${path.extname(import.meta.url)}`, import.meta.url)

/** A store has gigabytes, and nobody should wait while they are read, encrypted and written. */
export function startThread(work: BackupWork): Worker {
  return new Worker(PROGRAM, { workerData: work })
}

/** Gives what the thread says first, or fails as it does. */
export async function answerOf(thread: Worker): Promise<string> {
  const [answer] = await once(thread, 'message')
  return answer
}
