import type { AppWindow } from '@tolvane/desktop/desktop.ts'
import { WHATS_NEW_SEEN_KEY } from '#shared/whats-new.ts'
import { captureWindow } from './capture.ts'
import { smokeTest } from './smoke.ts'

/** The view that a development build was asked to open first, or undefined. */
export function initialView(): string | undefined {
  return process.env.TOLVANE_VIEW || undefined
}

/** Does with a new main window what the environment asks for, and then ends the process. */
export function runCheckingModes(window: AppWindow, exit: (code: number) => void): void {
  const { TOLVANE_SMOKE, TOLVANE_CAPTURE, TOLVANE_CAPTURE_KEYS = '' } = process.env
  if (TOLVANE_SMOKE === undefined && !TOLVANE_CAPTURE) return
  const ready = window.loaded.then(() => closeWhatsNew(window))
  if (TOLVANE_SMOKE !== undefined) {
    const views = TOLVANE_SMOKE.split(',').map((view) => view.trim())
    ready
      .then(() => smokeTest(window, views.filter(Boolean), exit))
      .catch((error) => {
        console.error('[smoke] failed:', error)
        exit(1)
      })
  }
  if (TOLVANE_CAPTURE) {
    ready.then(() => captureWindow(window, TOLVANE_CAPTURE, TOLVANE_CAPTURE_KEYS)).finally(() => exit(0))
  }
}

/** A new profile begins with it over everything. */
export async function closeWhatsNew({ page }: AppWindow): Promise<void> {
  const wasClosed = await page.evaluate(`tolvane.appInfo().then(({ version }) => {
    const seen = localStorage.getItem('${WHATS_NEW_SEEN_KEY}')
    localStorage.setItem('${WHATS_NEW_SEEN_KEY}', version)
    return seen === version
  })`)
  if (!wasClosed) await page.reload()
}
