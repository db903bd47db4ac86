import { openStore } from '@tolvane/core/db/store.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import type { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { Secrets } from '../../secrets/secrets.ts'
import { MAIN_WINDOW } from '../../windows/window-kinds.ts'
import { restoreAtStart } from '../apply-restore.ts'
import { StoreBackups } from '../store-backups.ts'

const PASSPHRASE = 'correct horse'

/** What a start does with somebody's data, up to the store. */
export function startOn(desktop: FakeDesktop) {
  restoreAtStart(desktop)
  const secrets = new Secrets(desktop)
  const storeKey = secrets.loadOrCreateStoreKey()
  const db = openStore({ file: secrets.storeDbPath(), key: storeKey })
  const clock = new FakeClock('2026-03-01T23:59:00Z')
  const window = desktop.windows.open(MAIN_WINDOW, {})
  const backups = new StoreBackups({ db, storeKey, secrets, outside: { desktop, clock } })
  const settings = new SettingsRepo(db)
  return {
    db,
    clock,
    secrets,
    storeKey,
    /** By which a test knows the store again. */
    owner: () => settings.raw('owner'),
    setOwner: (owner: string) => settings.setRaw('owner', owner),
    backUp: (passphrase = PASSPHRASE) => backups.exportStoreBackup(window, passphrase),
    restore: (passphrase = PASSPHRASE) => backups.stageStoreRestore(window, passphrase),
    /** The end of the application, for what is at work. */
    stop: () => backups.stop(),
  }
}
