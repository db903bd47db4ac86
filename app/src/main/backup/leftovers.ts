import { existsSync } from 'node:fs'
import { removeSnapshots } from './copy-store.ts'
import { StagedRestore } from './staged-restore.ts'

/** For the start: a process that was killed at a backup or a restore has left a copy of the whole store. */
export function removeLeftovers(folder: string): void {
  if (!existsSync(folder)) return
  removeSnapshots(folder)
  new StagedRestore(folder).discard()
}
