import type { Desktop } from '@tolvane/desktop/desktop.ts'
import type { AppCommand } from '#shared/bridge.ts'
import { APP_NAME } from '#shared/product.ts'
import { boot, type Services } from './boot.ts'
import { configureTestUserData } from './checking/test-profile.ts'
import { ensureEnvTemplate, loadEnv } from './configuration/env-file.ts'
import { carryOverPreviousUserData } from './configuration/userdata.ts'
import { endWithError } from './end-with-error.ts'
import { allHandlers } from './ipc/all-handlers.ts'
import { push } from './ipc/push.ts'
import { registerIpc } from './ipc/register-ipc.ts'
import { startLogging } from './log/log.ts'
import type { Outside } from './outside.ts'
import { buildAppMenuTemplate } from './windows/app-menu.ts'
import { createWindow, focusOrCreate } from './windows/main-window.ts'
import { MAIN_WINDOW } from './windows/window-kinds.ts'

/** Starts the application, or ends the process and tells the user why. */
export async function startApp(outside: Outside): Promise<void> {
  try {
    await start(outside)
  } catch (error) {
    endWithError(outside.desktop.lifecycle, error)
  }
}

async function start(outside: Outside): Promise<void> {
  const { desktop } = outside
  const { lifecycle, windows } = desktop
  configureTestUserData(desktop) // before anything asks for a path
  let isRunning = false
  const isFirst = await lifecycle.takeInstanceLock(() => isRunning && focusOrCreate(desktop))
  if (!isFirst) {
    console.log(`[start] ${APP_NAME} is running already. Its window comes forward.`)
    return lifecycle.quit()
  }

  startLogging(desktop)
  const isHidden = desktop.commandLine.includes('--hidden')
  if (!isHidden) windows.prepare(MAIN_WINDOW) // the engine takes longer to start than all the rest
  carryOverPreviousUserData(desktop.path('userData')) // before the template takes the place of the old `.env`
  const template = ensureEnvTemplate(desktop)
  if (template) console.log(`[config] created ${template} — First-run setup fills it in`)
  loadEnv(desktop)
  const noKeyring = await desktop.secrets.open()
  if (noKeyring) console.warn(`[secrets] there is no keyring, so no credential can be stored: ${noKeyring}`)

  let services: Services
  try {
    services = boot(outside)
  } catch (error) {
    return endWithError(lifecycle, error, '[store] failed to open:')
  }

  registerIpc(windows, allHandlers(services))
  desktop.setMenu(appMenu(desktop))
  if (!isHidden) createWindow(desktop)
  isRunning = true
  keepRunning(services)
}

/** From now on the application works with or without a window. */
function keepRunning({ desktop, sender, session, tray }: Services): void {
  // A send can be undone only where somebody sees it.
  desktop.windows.onAllClosed(() => sender.cancelQueuedComposeSends())
  desktop.lifecycle.onQuitRequested(() => {
    sender.cancelQueuedComposeSends()
    return true
  })
  tray.start().catch((error) => console.error('[tray] failed:', error))
  session.start()
  // This looks through all mail, for which the first window need not wait.
  const firstWindow = desktop.windows.all()[0]?.loaded ?? Promise.resolve()
  firstWindow
    .then(() => session.settle())
    .catch((error) => console.error('[mailbox] startup read-only reconciliation failed:', error))
}

function appMenu({ isPackaged, platform, windows }: Desktop) {
  const command = (chosen: AppCommand) => {
    const window = windows.focused()
    if (window) push(window, 'appCommand', chosen)
  }
  return buildAppMenuTemplate({ isDev: !isPackaged, platform, command })
}
