import { connectToStore, openStore, schemaVersion } from '@tolvane/core/db/store.ts'
import { type BackupToRead, decryptBackupArchive } from './archive.ts'

export interface StagedBackup extends BackupToRead {
  /** The newest that this version of the application knows. */
  readonly newestSchema: number
}

/** Gives the key of the store that then lies at the destination, as this version keeps it and all in one file. */
export async function readBackup({ newestSchema, ...backup }: StagedBackup): Promise<string> {
  const key = await decryptBackupArchive(backup)
  const store = { file: backup.destination, key }
  const asItCame = connectToStore(store)
  const schema = schemaVersion(asItCame)
  asItCame.close()
  if (schema > newestSchema) {
    throw new Error('This backup was created by a newer TolvaneMail version. Update the app first.')
  }
  const db = openStore(store)
  db.pragma('wal_checkpoint(TRUNCATE)') // fails where closing would leave its log beside it, as on a full disk
  db.close()
  return key
}
