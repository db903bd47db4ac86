import { buildAppMenuTemplate } from './app-menu.ts'
import { boot, type Services } from './boot.ts'
import { configureTestUserData } from './checking/test-profile.ts'
import { endWithError } from './end-with-error.ts'
import { ensureEnvTemplate, loadEnv } from './env-file.ts'
import { allHandlers } from './ipc/all-handlers.ts'
import { registerIpc } from './ipc/register-ipc.ts'
import { startLogging } from './log.ts'
import { createWindow, focusOrCreate } from './main-window.ts'
import type { Outside } from './outside.ts'
import { MAIN_WINDOW } from './window-kinds.ts'

/** Starts the application, or ends the process and tells the user why. */
export async function startApp(outside: Outside): Promise<void> {
  try {
    await start(outside)
  } catch (error) {
    endWithError(outside.desktop.lifecycle, error)
  }
}

async function start({ desktop }: Outside): Promise<void> {
  const { lifecycle, windows } = desktop
  configureTestUserData(desktop) // before anything asks for a path
  let isRunning = false
  const isFirst = await lifecycle.takeInstanceLock(() => isRunning && focusOrCreate(desktop))
  if (!isFirst) return lifecycle.quit()

  const isHidden = desktop.commandLine.includes('--hidden')
  if (!isHidden) windows.prepare(MAIN_WINDOW) // the engine takes longer to start than all the rest
  startLogging(desktop)
  const template = ensureEnvTemplate(desktop)
  if (template) console.log(`[config] created ${template} — First-run setup fills it in`)
  loadEnv(desktop)
  const noKeyring = await desktop.secrets.open()
  if (noKeyring) console.warn(`[secrets] there is no keyring, so no credential can be stored: ${noKeyring}`)

  let services: Services
  try {
    services = boot(desktop)
  } catch (error) {
    return endWithError(lifecycle, error, '[store] failed to open:')
  }

  registerIpc(windows, allHandlers(services))
  desktop.setMenu(buildAppMenuTemplate({ isDev: !desktop.isPackaged }))
  windows.onAllClosed(() => lifecycle.quit())
  if (!isHidden) createWindow(desktop)
  isRunning = true
}
