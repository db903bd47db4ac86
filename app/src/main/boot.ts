import { existsSync } from 'node:fs'
import { type Db, type OnMigrate, openStore, schemaVersion } from '@tolvane/core/db/store.ts'
import { Journal } from '@tolvane/core/journal.ts'
import { AccountRepo } from '@tolvane/core/repos/accounts.ts'
import { AgentFailureRepo } from '@tolvane/core/repos/agent-failures.ts'
import { AgentRepo } from '@tolvane/core/repos/agents.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose.ts'
import { MailRepo } from '@tolvane/core/repos/mail.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings.ts'
import { SidebarRepo } from '@tolvane/core/repos/sidebar.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks.ts'
import { TriageRepo } from '@tolvane/core/repos/triage.ts'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import { Secrets } from './secrets.ts'
import { carryOverPreviousUserData } from './userdata.ts'

/** What handlers and timers work with. All of it is there before the first window can ask. */
export interface Services {
  readonly desktop: Desktop
  readonly secrets: Secrets
  readonly db: Db
  readonly journal: Journal
  readonly accounts: AccountRepo
  readonly agents: AgentRepo
  readonly agentFailures: AgentFailureRepo
  readonly compose: ComposeRepo
  readonly mail: MailRepo
  readonly settings: SettingsRepo
  readonly sidebar: SidebarRepo
  readonly tasks: TaskRepo
  readonly triage: TriageRepo
}

/** Opens the store. The desktop's secret storage has to be open by now. Whatever throws here ends the start. */
export function boot(desktop: Desktop): Services {
  const secrets = new Secrets(desktop)
  carryOverPreviousUserData(desktop.path('userData'))
  allowPlainKey(desktop, secrets)
  const db = openMailStore(secrets.storeDbPath(), secrets.loadOrCreateStoreKey())
  desktop.lifecycle.onQuit(() => void db.close())

  const services: Services = {
    desktop,
    secrets,
    db,
    journal: new Journal(db),
    accounts: new AccountRepo(db),
    agents: new AgentRepo(db),
    agentFailures: new AgentFailureRepo(db),
    compose: new ComposeRepo(db),
    mail: new MailRepo(db),
    settings: new SettingsRepo(db),
    sidebar: new SidebarRepo(db),
    tasks: new TaskRepo(db),
    triage: new TriageRepo(db),
  }
  services.sidebar.ensureSeeded()
  services.agents.ensureSeeded()
  services.sidebar.ensureBackfilled(services.settings)
  return services
}

/**
 * From its source folder the application has to start on a machine without a keyring too. A key that is sealed already
 * needs the keyring it was sealed with: a new one would not open the store.
 */
function allowPlainKey(desktop: Desktop, secrets: Secrets): void {
  if (!desktop.isPackaged && !existsSync(secrets.storeKeyPath())) process.env.TOLVANE_DEV_INSECURE_KEY ??= '1'
}

function openMailStore(file: string, key: string): Db {
  const onMigrate: OnMigrate = ({ id, name }) => console.log(`[store] applied migration ${id} (${name})`)
  const db = openStore({ file, key, onMigrate })
  console.log(`[store] open at ${file}, schema v${schemaVersion(db)}`)
  return db
}
