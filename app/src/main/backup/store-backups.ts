import { rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import path from 'node:path'
import { type Db, schemaVersion } from '@tolvane/core/db/store.ts'
import type { AppWindow, FileFilter } from '@tolvane/desktop/desktop.ts'
import type { BackupOutcome } from '#shared/views/status.ts'
import type { Outside } from '../outside.ts'
import type { Secrets } from '../secrets/secrets.ts'
import { partialBackup, validateBackupPassphrase } from './archive.ts'
import { answerOf, startThread } from './backup-thread.ts'
import { snapshotIn } from './copy-store.ts'
import { StagedRestore } from './staged-restore.ts'
import { takeSnapshot } from './take-snapshot.ts'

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

/** Takes the whole workspace to another machine, by files that the user chooses. */
export class StoreBackups {
  readonly #store: OpenStore
  #isAtWork = false
  /** Takes away what this work has written so far. */
  #discardUnfinished = () => {}

  constructor(store: OpenStore) {
    this.#store = store
  }

  /** For a restart that would cut it off. A restore counts until the application has ended for it. */
  refuseWhileAtWork(): void {
    if (this.#isAtWork) throw new Error('A backup or restore is still running. Wait for it to finish, then try again.')
  }

  /** The process ends, and with it what is at work. That may have written gigabytes. */
  stop(): void {
    this.#discardUnfinished()
  }

  exportStoreBackup(window: AppWindow, passphrase: string): Promise<BackupOutcome> {
    return this.#alone(passphrase, async () => {
      const { db, storeKey, outside } = this.#store
      const { desktop, clock } = outside
      const destination = await desktop.dialogs.saveFile(window, {
        title: 'Back up TolvaneMail local data',
        proposedName: `TolvaneMail-backup-${clock.now().toISOString().slice(0, 10)}.${BACKUP_EXTENSION}`,
        filter: BACKUP_FILES,
      })
      if (!destination) return { status: 'cancelled' }
      const snapshot = snapshotIn(desktop.path('userData'))
      this.#discardUnfinished = () => {
        for (const file of [snapshot, partialBackup(destination)]) rmSync(file, { force: true })
      }
      try {
        await takeSnapshot(db, storeKey, snapshot)
        await answerOf(startThread({ write: { databasePath: snapshot, storeKey, destination, passphrase } }))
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
      const staged = new StagedRestore(folder)
      this.#discardUnfinished = () => staged.discard()
      const key = await answerOf(startThread({ read: { source, passphrase, folder, newestSchema: schemaVersion(db) } }))
      staged.complete(secrets.sealStoreKeyForCurrentUser(key))
      clock.after(RESTART_MS, () => {
        desktop.lifecycle.relaunch()
        desktop.lifecycle.quit()
      })
      return { status: 'restarting', fileName: path.basename(source) }
    })
  }

  async #alone(passphrase: string, work: () => Promise<BackupOutcome>): Promise<BackupOutcome> {
    validateBackupPassphrase(passphrase)
    this.refuseWhileAtWork()
    this.#isAtWork = true
    try {
      const outcome = await work()
      this.#isAtWork = outcome.status === 'restarting'
      return outcome
    } catch (error) {
      this.#isAtWork = false
      this.#discardUnfinished()
      throw error
    } finally {
      this.#discardUnfinished = () => {}
    }
  }
}
