import type { MenuRole } from '../desktop.ts'
import type { EditCommand } from '../page/messages.ts'
import type { EngineWindow } from './window.ts'
import { toggleFullScreen } from './window-size.ts'

/** What an item of the menu reads and does. */
export interface MenuWork {
  readonly label: string
  readonly accelerator: string
  /** The engine itself follows this key. */
  readonly isEngineKey?: boolean
  /** A promise fails only when the window closes meanwhile. */
  run(window: EngineWindow, quit: () => void): unknown
}

export const ROLES: Readonly<Record<MenuRole, MenuWork>> = {
  undo: editing('Undo', 'Ctrl+Z', 'undo'),
  redo: editing('Redo', 'Ctrl+Shift+Z', 'redo'),
  cut: editing('Cut', 'Ctrl+X', 'cut'),
  copy: editing('Copy', 'Ctrl+C', 'copy'),
  paste: editing('Paste', 'Ctrl+V', 'paste'),
  'select-all': editing('Select all', 'Ctrl+A', 'selectAll'),
  'close-window': { label: 'Close window', accelerator: 'Ctrl+W', run: (window) => window.close() },
  quit: { label: 'Quit', accelerator: 'Ctrl+Q', run: (_window, quit) => quit() },
  reload: { label: 'Reload', accelerator: 'Ctrl+R', run: (window) => window.reload() },
  'force-reload': { label: 'Force reload', accelerator: 'Ctrl+Shift+R', run: (window) => window.reload(true) },
  'developer-tools': { label: 'Developer tools', accelerator: 'Ctrl+Shift+I', run: ({ tab }) => tab?.inspect() },
  'reset-zoom': zooming('Actual size', 'Ctrl+0', '0'),
  'zoom-in': zooming('Zoom in', 'Ctrl+Plus', '+'),
  'zoom-out': zooming('Zoom out', 'Ctrl+Minus', '-'),
  'full-screen': { label: 'Full screen', accelerator: 'F11', run: ({ tab }) => tab && toggleFullScreen(tab) },
}

function editing(label: string, accelerator: string, command: EditCommand): MenuWork {
  return { label, accelerator, isEngineKey: true, run: ({ tab }) => tab?.edit(command) }
}

/** There is no command for it, but the engine still follows the browser's keys. */
function zooming(label: string, accelerator: string, key: string): MenuWork {
  return { label, accelerator, isEngineKey: true, run: (window) => window.page.pressKey(key, ['control']) }
}
