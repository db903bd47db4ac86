import { boot } from '../../boot.ts'
import { forgetMailboxIds } from '../../configuration/config.ts'
import { allHandlers } from '../../ipc/all-handlers.ts'
import { registerIpc } from '../../ipc/register-ipc.ts'
import { startLogging } from '../../log/log.ts'
import type { Outside } from '../../outside.ts'
import { hasSealedStore } from '../../secrets/secrets.ts'
import { appMenu } from '../../windows/app-menu.ts'
import { MAIN_WINDOW } from '../../windows/window-kinds.ts'
import { watchStatefulSmokeConsole } from './console-audit.ts'
import type { StatefulSmokePhase } from './opt-in.ts'
import { runStatefulSmoke } from './run-journey.ts'
import { seedStatefulSmokeStore } from './seed-store.ts'

/**
 * The start for one phase of the journey: a store of its own, nobody's settings, no way to any service, and the main window
 * alone. The process ends with 0 only when the phase has passed.
 */
export async function startJourney(outside: Outside, phase: StatefulSmokePhase): Promise<void> {
  process.exitCode = 1 // the window may be closed halfway
  const { desktop, clock } = outside
  const { lifecycle, windows } = desktop
  const isAlone = await lifecycle.takeInstanceLock({ isOutdated: () => false, comeForward() {} })
  if (!isAlone) throw new Error('Another process works with the profile of the stateful smoke journey.')
  startLogging(desktop)
  process.chdir(desktop.path('userData')) // a build from the sources reads its settings where it is started
  forgetMailboxIds()
  await desktop.secrets.open(hasSealedStore(desktop))

  const services = boot({ ...outside, fetch: noNetwork })
  seedStatefulSmokeStore(services.db)
  registerIpc(windows, allHandlers(services))
  desktop.setMenu(appMenu(desktop))
  windows.onAllClosed(() => lifecycle.quit())
  const window = windows.open(MAIN_WINDOW, {})
  const audit = watchStatefulSmokeConsole(window)
  try {
    await runStatefulSmoke(window, phase, clock)
    audit.finish()
  } catch (error) {
    audit.stop()
    console.error(`[stateful-smoke] phase ${phase} failed:`, error)
    services.db.close()
    return lifecycle.exit(1)
  }
  console.log(`[stateful-smoke] phase ${phase} passed`)
  process.exitCode = 0
  lifecycle.quit()
}

async function noNetwork(): Promise<never> {
  throw new TypeError('The stateful smoke journey has no network.')
}
