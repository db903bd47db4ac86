import { Chaser } from '@tolvane/agents/chaser/chaser.ts'
import { Drafter } from '@tolvane/agents/drafter/drafter.ts'
import { Reviewer } from '@tolvane/agents/reviewer/reviewer.ts'
import { Sorter } from '@tolvane/agents/sorter/sorter.ts'
import { Tasker } from '@tolvane/agents/tasker/tasker.ts'
import { Vesk } from '@tolvane/agents/vesk/vesk.ts'
import { type Db, type OnMigrate, openStore, schemaVersion } from '@tolvane/core/db/store.ts'
import { Journal } from '@tolvane/core/journal.ts'
import { AgentFailureRepo } from '@tolvane/core/repos/agents/agent-failures.ts'
import { AgentRepo } from '@tolvane/core/repos/agents/agents.ts'
import { ChatRepo } from '@tolvane/core/repos/agents/chat.ts'
import { MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { SidebarRepo } from '@tolvane/core/repos/settings/sidebar.ts'
import { BoardRepo } from '@tolvane/core/repos/tasks/board.ts'
import { CalendarRepo } from '@tolvane/core/repos/tasks/calendar.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import { registerUserUndo } from './actions/user-undo.ts'
import { type AgentServices, agentServices } from './agents/agent-services.ts'
import { drainInBackground } from './agents/drain-agents.ts'
import { type AlertServices, alertServices } from './alerts/alert-services.ts'
import { StoreBackups } from './backup/store-backups.ts'
import type { Outside } from './outside.ts'
import { Secrets } from './secrets/secrets.ts'
import { ComposeSender } from './sending/compose-sender.ts'
import { MailboxSession } from './session/mailbox-session.ts'
import { UpdateRestart } from './updates/update-restart.ts'
import { Updater } from './updates/updater.ts'
import { ComposeWindows } from './windows/compose-windows.ts'
import { TrayController, trayCounts } from './windows/tray.ts'

/** What handlers and timers work with. All of it is there before the first window can ask. */
export interface Services extends AgentServices, AlertServices {
  readonly desktop: Desktop
  readonly secrets: Secrets
  readonly db: Db
  readonly journal: Journal
  readonly accounts: AccountRepo
  readonly agents: AgentRepo
  readonly agentFailures: AgentFailureRepo
  readonly backups: StoreBackups
  readonly board: BoardRepo
  readonly calendar: CalendarRepo
  readonly chat: ChatRepo
  readonly compose: ComposeRepo
  readonly composeWindows: ComposeWindows
  readonly drafts: DraftRepo
  readonly mail: MailRepo
  readonly mailbox: MailboxRepo
  readonly memory: MemoryRepo
  readonly sender: ComposeSender
  readonly session: MailboxSession
  readonly settings: SettingsRepo
  readonly sidebar: SidebarRepo
  readonly tasks: TaskRepo
  readonly tray: TrayController
  readonly triage: TriageRepo
  readonly updater: Updater
  readonly updateRestart: UpdateRestart
}

/** Opens the store. The desktop's secret storage has to be open by now. Whatever throws here ends the start. */
export function boot(outside: Outside): Services {
  const { desktop, clock } = outside
  const secrets = new Secrets(desktop)
  const storeKey = secrets.loadOrCreateStoreKey()
  const db = openMailStore(secrets.storeDbPath(), storeKey)
  const journal = openJournal(db)
  const alerts = alertServices(db, outside, secrets.remoteNotificationCredentialStore())
  const onNews = () => drainInBackground(services, 'sync')
  const session = new MailboxSession({ outside, secrets, db, journal, onNews })
  const agentWork = agentServices(db, journal, outside, { jevKey: secrets.jevCredentialStore(), alerts, session })
  const isOnline = () => desktop.isOnline()
  const compose = new ComposeRepo(db)
  const drafts = new DraftRepo(db)
  const settings = new SettingsRepo(db)
  const triage = new TriageRepo(db)

  const services: Services = {
    ...agentWork,
    ...alerts,
    desktop,
    secrets,
    db,
    journal,
    accounts: new AccountRepo(db),
    agents: new AgentRepo(db),
    agentFailures: new AgentFailureRepo(db),
    backups: new StoreBackups({ db, storeKey, secrets, outside }),
    board: new BoardRepo(db),
    calendar: new CalendarRepo(db),
    chat: new ChatRepo(db),
    compose,
    composeWindows: new ComposeWindows(outside, { compose, drafts }),
    drafts,
    mail: new MailRepo(db),
    mailbox: new MailboxRepo(db),
    memory: new MemoryRepo(db),
    sender: new ComposeSender({ db, journal, source: () => session.source, isOnline, clock }),
    session,
    settings,
    sidebar: new SidebarRepo(db),
    tasks: new TaskRepo(db),
    tray: new TrayController(outside, () => trayCounts(triage, settings)),
    triage,
    updater: new Updater(outside),
    updateRestart: new UpdateRestart(clock),
  }
  services.sidebar.ensureSeeded()
  services.agents.ensureSeeded()
  services.sidebar.ensureBackfilled(settings)
  services.compose.recoverInterrupted()
  desktop.lifecycle.onQuit(() => stop(services))
  return services
}

function stop({ tray, updater, session, briefJob, digestJob, db, backups }: Services): void {
  tray.stop()
  updater.stop()
  session.stop()
  briefJob.stop()
  digestJob.stop()
  db.close()
  backups.stop()
}

function openMailStore(file: string, key: string): Db {
  const onMigrate: OnMigrate = ({ id, name }) => console.debug(`[store] applied migration ${id} (${name})`)
  const db = openStore({ file, key, onMigrate })
  console.debug(`[store] open at ${file}, schema v${schemaVersion(db)}`)
  return db
}

/** It records nothing that it could not undo, so all that is undone registers here first. */
function openJournal(db: Db): Journal {
  const journal = new Journal(db)
  for (const agent of [Reviewer, Tasker, Drafter, Chaser, Sorter, Vesk]) agent.registerUndo(journal, db)
  registerUserUndo(journal, db)
  return journal
}
