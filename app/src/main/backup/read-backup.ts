import { connectToStore, type Db, openStore, schemaVersion } from '@tolvane/core/db/store.ts'
import { decryptBackupArchive } from './archive.ts'
import { StagedRestore } from './staged-restore.ts'

export interface BackupToStage {
  readonly source: string
  readonly passphrase: string
  /** Of the user's data. */
  readonly folder: string
  /** The newest that this version of the application knows. */
  readonly newestSchema: number
}

/** Stages the store of a backup, as this version keeps it and all in one file. Gives its key, which is yet to be staged. */
export async function readBackup({ source, passphrase, folder, newestSchema }: BackupToStage): Promise<string> {
  const staged = new StagedRestore(folder)
  staged.discard()
  try {
    const key = await decryptBackupArchive({ source, destination: staged.db, passphrase })
    const store = { file: staged.db, key }
    refuseNewer(connectToStore(store), newestSchema)
    const db = openStore(store)
    db.pragma('wal_checkpoint(TRUNCATE)') // fails where closing would leave a log beside it, as on a full disk
    db.close()
    return key
  } catch (error) {
    staged.discard()
    throw error
  }
}

function refuseNewer(db: Db, newestSchema: number): void {
  const schema = schemaVersion(db)
  db.close()
  if (schema > newestSchema) {
    throw new Error('This backup was created by a newer TolvaneMail version. Update the app first.')
  }
}
