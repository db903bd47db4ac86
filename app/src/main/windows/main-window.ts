import type { AppWindow, Desktop } from '@tolvane/desktop/desktop.ts'
import { initialView, runCheckingModes } from '../checking/modes.ts'
import { endWithError } from '../end-with-error.ts'
import { MAIN_WINDOW } from './window-kinds.ts'

/** Opens the main window on that view, or on the one that the screens open by themselves. */
export function createWindow({ windows, lifecycle, isPackaged }: Desktop, view?: string): AppWindow {
  const window = windows.open(MAIN_WINDOW, { hash: view ?? (isPackaged ? undefined : initialView()) })
  window.loaded.catch((error) => endWithError(lifecycle, error))
  if (!isPackaged) runCheckingModes(window, (code) => lifecycle.exit(code))
  return window
}

/** Brings the main window forward, or opens it. */
export async function focusOrCreate(desktop: Desktop): Promise<void> {
  const window = openMainWindow(desktop)
  if (window) await window.focus()
  else createWindow(desktop)
}

/** Brings the main window forward and shows that view in it, if need be on one of its tabs and with that thread in view. */
export async function openView(desktop: Desktop, view: string, tab?: string, threadId?: string): Promise<void> {
  const address = [view, tab, threadId && encodeURIComponent(threadId)].filter(Boolean).join('/')
  const window = openMainWindow(desktop)
  if (window) await Promise.all([window.setHash(address), window.focus()])
  else createWindow(desktop, address)
}

/** Other kinds of window can be open without it. */
function openMainWindow(desktop: Desktop): AppWindow | undefined {
  return desktop.windows.all().find(({ kind }) => kind.name === MAIN_WINDOW.name)
}
