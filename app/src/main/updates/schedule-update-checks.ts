import type { Outside } from '../outside.ts'
import type { Updater } from './updater.ts'

/** What the start itself needs of the machine and the network comes first. */
export const INITIAL_CHECK_DELAY_MS = 30_000
export const PERIODIC_CHECK_INTERVAL_MS = 3_600_000
/** However often the user goes from window to window. */
export const FOCUS_CHECK_COOLDOWN_MS = 900_000

/** Looks for a newer version soon after the start, every hour, and when the user comes back to a window. */
export function scheduleUpdateChecks(updater: Updater, { desktop, clock }: Pick<Outside, 'desktop' | 'clock'>): void {
  if (!desktop.isPackaged) return
  const now = () => clock.now().getTime()
  const scheduledAt = now() // it counts as a check, or the first window would begin one
  let isOver = false
  const checkAfter = (waitMs: number) => {
    const lastAt = Math.max(scheduledAt, updater.lastCheckStartedAt)
    if (!isOver && now() - lastAt >= waitMs) void updater.checkForUpdate()
  }
  const checkHourly = () => {
    clock.after(PERIODIC_CHECK_INTERVAL_MS, () => {
      checkHourly()
      checkAfter(FOCUS_CHECK_COOLDOWN_MS)
    })
  }
  clock.after(INITIAL_CHECK_DELAY_MS, () => checkAfter(INITIAL_CHECK_DELAY_MS))
  checkHourly()
  desktop.windows.onFocus(() => checkAfter(FOCUS_CHECK_COOLDOWN_MS))
  desktop.lifecycle.onQuit(() => {
    isOver = true
  })
}
