import type { Clock } from '@tolvane/core/clock.ts'
import { counted } from '@tolvane/core/text/counted.ts'
import { APP_NAME } from '#shared/product.ts'
import { drainWaitingMail } from './agents/drain-agents.ts'
import { goOnLearning } from './agents/go-on-learning.ts'
import { judgeLater } from './agents/judge-later.ts'
import { restoreAtStart } from './backup/apply-restore.ts'
import { removeLeftovers } from './backup/leftovers.ts'
import { boot, type Services } from './boot.ts'
import { resolveStatefulSmokePhase } from './checking/journey/opt-in.ts'
import { startJourney } from './checking/journey/start-journey.ts'
import { configureTestUserData } from './checking/test-profile.ts'
import { ensureEnvTemplate, loadEnv } from './configuration/env-file.ts'
import { goThroughProxy } from './configuration/proxy.ts'
import { changesSince } from './configuration/started-from.ts'
import { carryOverPreviousUserData } from './configuration/userdata.ts'
import { endWithError } from './end-with-error.ts'
import { allHandlers } from './ipc/all-handlers.ts'
import { registerIpc } from './ipc/register-ipc.ts'
import { startLogging } from './log/log.ts'
import type { Outside } from './outside.ts'
import { hasSealedStore } from './secrets/secrets.ts'
import { scheduleUpdateChecks } from './updates/schedule-update-checks.ts'
import { appMenu } from './windows/app-menu.ts'
import { createWindow, focusOrCreate } from './windows/main-window.ts'
import { MAIN_WINDOW } from './windows/window-kinds.ts'

/** Starts the application, or ends the process and tells the user why. */
export async function startApp(outside: Outside): Promise<void> {
  try {
    configureTestUserData(outside.desktop) // before anything asks for a path
    const journey = resolveStatefulSmokePhase(outside.desktop)
    await (journey ? startJourney(outside, journey) : start(outside))
  } catch (error) {
    endWithError(outside.desktop.lifecycle, error)
  }
}

async function start(outside: Outside): Promise<void> {
  const { desktop } = outside
  const { lifecycle, windows } = desktop
  let isOutdated: (() => boolean) | null = null // until it runs, no window can come forward
  const isFirst = await lifecycle.takeInstanceLock({
    isOutdated: () => isOutdated?.() ?? false,
    comeForward: () => isOutdated && void focusOrCreate(desktop),
  })
  if (!isFirst) {
    console.log(`[start] ${APP_NAME} is running already. Its window comes forward.`)
    return lifecycle.quit()
  }

  startLogging(desktop)
  restoreAtStart(desktop) // before anybody finds a file missing that is only changing places
  removeLeftovers(desktop.path('userData'))
  const isHidden = desktop.commandLine.includes('--hidden')
  if (!isHidden) windows.prepare(MAIN_WINDOW) // the engine takes longer to start than all the rest
  carryOverPreviousUserData(desktop.path('userData')) // before the template takes the place of the old `.env`
  const template = ensureEnvTemplate(desktop)
  if (template) console.log(`[config] created ${template} — First-run setup fills it in`)
  loadEnv(desktop)
  goThroughProxy()
  const noKeyring = await openKeyring(outside)
  if (noKeyring) console.warn(`[secrets] without a keyring you can look around, but not sign in: ${noKeyring}`)

  let services: Services
  try {
    services = boot(outside)
  } catch (error) {
    return endWithError(lifecycle, error, '[store] failed to open:')
  }

  registerIpc(windows, allHandlers(services))
  desktop.setMenu(appMenu(desktop))
  scheduleUpdateChecks(services.updater, outside)
  if (!isHidden) createWindow(desktop).loaded.then(tellHowToQuit, () => {})
  isOutdated = changesSince(desktop)
  keepRunning(services, outside.clock)
}

/** The system may first ask the user for a password, and nothing can be shown before: the keyring has the store's key. */
function openKeyring({ desktop, clock }: Outside): Promise<string | null> {
  const explain = () =>
    desktop.windows.explain('Waiting for your keyring. It may be asking for its password behind this window.')
  return desktop.secrets.open(hasSealedStore(desktop)).finally(clock.after(1000, explain))
}

function tellHowToQuit(): void {
  console.log(`[start] ${APP_NAME} is open, and runs on when you close its window.`)
  console.log('[start] To quit, press Ctrl+Q in the window or Ctrl+C here.')
}

/** From now on the application works with or without a window. */
function keepRunning(services: Services, clock: Clock): void {
  const { briefJob, desktop, digestJob, outboxDelivery, sender, session, tray, updater, updateRestart } = services
  // A send can be undone only where somebody sees it.
  desktop.windows.onAllClosed(() => sender.cancelQueuedComposeSends())
  desktop.lifecycle.onQuitRequested(() => {
    if (!updateRestart.acceptQuit(updater.isInstalling)) return false
    sender.cancelQueuedComposeSends()
    return true
  })
  tray.start().catch((error) => console.error('[tray] failed:', error))
  session.start()
  briefJob.start()
  console.debug(`[brief] next run ${briefJob.nextRunAt?.toISOString()}`)
  digestJob.start()
  console.debug(`[digest] next run ${digestJob.nextRunAt?.toISOString()}`)
  void outboxDelivery.kick()
  // This looks through all mail, for which the first window need not wait.
  const firstWindow = desktop.windows.all()[0]?.loaded ?? Promise.resolve()
  firstWindow
    .then(() => session.settle())
    .catch((error) => console.error('[mailbox] startup read-only reconciliation failed:', error))
  firstWindow.finally(() => takeUpWork(services, clock)).catch(() => {})
}

/** What the last process left to the agents. */
function takeUpWork(services: Services, clock: Clock): void {
  const { db, mail } = services
  const waiting = db.open ? mail.unclassifiedCount() : 0
  if (waiting > 0) console.log(`[reviewer] ${counted(waiting, 'thread')} waiting at startup`)
  void drainWaitingMail(services, 'startup')
  judgeLater(services, clock)
  void goOnLearning(services, clock)
}
