import { once } from 'node:events'
import { rm } from 'node:fs/promises'
import path from 'node:path'
import { Worker } from 'node:worker_threads'
import { type Db, schemaVersion } from '@tolvane/core/db/store.ts'
import type { AppWindow, FileFilter } from '@tolvane/desktop/desktop.ts'
import type { BackupOutcome } from '#shared/views/status.ts'
import type { Outside } from '../outside.ts'
import type { Secrets } from '../secrets/secrets.ts'
import { validateBackupPassphrase } from './archive.ts'
import type { BackupWork } from './backup-program.ts'
import { snapshotIn } from './copy-store.ts'
import { StagedRestore } from './staged-restore.ts'

/** In the build the program lies beside this module as well, as JavaScript. */
const PROGRAM = new URL(`backup-program${path.extname(import.meta.url)}`, import.meta.url)

const BACKUP_EXTENSION = 'tolvanebackup'
const BACKUP_FILES: FileFilter = { name: 'TolvaneMail backup', extensions: [BACKUP_EXTENSION] }
/** Until then the window has the answer, and has shown it. */
const RESTART_MS = 150

export interface OpenStore {
  readonly db: Db
  readonly storeKey: string
  readonly secrets: Secrets
  readonly outside: Pick<Outside, 'desktop' | 'clock'>
}

/**
 * Takes the whole workspace to another machine. The user chooses the files; the work is done in a thread of its own, since a
 * store has gigabytes and nobody should wait for it.
 */
export class StoreBackups {
  readonly #store: OpenStore
  #isAtWork = false

  constructor(store: OpenStore) {
    this.#store = store
  }

  exportStoreBackup(window: AppWindow, passphrase: string): Promise<BackupOutcome> {
    return this.#alone(passphrase, async () => {
      const { storeKey, outside } = this.#store
      const { desktop, clock } = outside
      const destination = await desktop.dialogs.saveFile(window, {
        title: 'Back up TolvaneMail local data',
        proposedName: `TolvaneMail-backup-${clock.now().toISOString().slice(0, 10)}.${BACKUP_EXTENSION}`,
        filter: BACKUP_FILES,
      })
      if (!destination) return { status: 'cancelled' }
      const snapshot = snapshotIn(desktop.path('userData'))
      try {
        await this.#copyStore(snapshot)
        await inThread({ write: { databasePath: snapshot, storeKey, destination, passphrase } })
      } finally {
        await rm(snapshot, { force: true })
      }
      return { status: 'created', fileName: path.basename(destination) }
    })
  }

  /** Lays a backup ready to take the place of the store, which is open until the restart that follows. */
  stageStoreRestore(window: AppWindow, passphrase: string): Promise<BackupOutcome> {
    return this.#alone(passphrase, async () => {
      const { db, secrets, outside } = this.#store
      const { desktop, clock } = outside
      const [source] = await desktop.dialogs.openFiles(window, { multiple: false, filter: BACKUP_FILES })
      if (!source) return { status: 'cancelled' }
      const folder = desktop.path('userData')
      const key = await inThread({ read: { source, passphrase, folder, newestSchema: schemaVersion(db) } })
      const staged = new StagedRestore(folder)
      try {
        staged.complete(secrets.sealStoreKeyForCurrentUser(key))
      } catch (error) {
        staged.discard()
        throw error
      }
      clock.after(RESTART_MS, () => {
        desktop.lifecycle.relaunch()
        desktop.lifecycle.quit()
      })
      return { status: 'restarting', fileName: path.basename(source) }
    })
  }

  /** Meanwhile that thread alone moves what is written into the database file, since it has to know when. */
  async #copyStore(snapshot: string): Promise<void> {
    const { db, storeKey } = this.#store
    const pages = db.pragma('wal_autocheckpoint', { simple: true })
    db.pragma('wal_autocheckpoint = 0')
    try {
      await inThread({ copy: { databasePath: db.name, storeKey, snapshot } })
    } finally {
      if (db.open) db.pragma(`wal_autocheckpoint = ${pages}`)
    }
  }

  async #alone(passphrase: string, work: () => Promise<BackupOutcome>): Promise<BackupOutcome> {
    validateBackupPassphrase(passphrase)
    if (this.#isAtWork) throw new Error('Another backup or restore is still running.')
    this.#isAtWork = true
    try {
      return await work()
    } finally {
      this.#isAtWork = false
    }
  }
}

/** The store's key, where the work gives one. */
async function inThread(work: BackupWork): Promise<string> {
  const [answer] = await once(new Worker(PROGRAM, { workerData: work }), 'message')
  return answer
}
