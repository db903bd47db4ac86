/*
 * Starts the export and the restore of the store, each only after updateRestart has had the chance
 * to refuse. A passphrase that is no text is handed on as an empty one.
 */
import type { StatusCalls } from '#shared/bridge.ts'
import type { Services } from '../boot.ts'
import { asText } from './arguments.ts'
import type { Handlers } from './handlers.ts'

type BackupCalls = Pick<StatusCalls, 'backupStore' | 'restoreStore'>

export function backupHandlers({ backups, updateRestart }: Services): Handlers<BackupCalls> {
  return {
    backupStore: ({ window }, passphrase) => {
      updateRestart.refuseWhileBusy()
      return backups.exportStoreBackup(window, asText(passphrase) ?? '')
    },
    restoreStore: ({ window }, passphrase) => {
      updateRestart.refuseWhileBusy()
      return backups.stageStoreRestore(window, asText(passphrase) ?? '')
    },
  }
}
