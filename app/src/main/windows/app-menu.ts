import type { Desktop, MenuGroup, MenuItem } from '@tolvane/desktop/desktop.ts'
import type { AppCommand } from '#shared/bridge.ts'
import { APP_NAME } from '#shared/product.ts'
import { push } from '../ipc/push.ts'

export interface AppMenuOptions {
  readonly isDev: boolean
  readonly platform: Desktop['platform']
  /** Told which command the user has chosen. */
  readonly command: (command: AppCommand) => void
}

const SEPARATOR: MenuItem = { kind: 'separator' }
const QUIT: MenuItem = { kind: 'role', role: 'quit' }

/** The menu of every window, and with it the keys that work in each. The window in front hears what was chosen. */
export function appMenu({ isPackaged, platform, windows }: Desktop): MenuGroup[] {
  const command = (chosen: AppCommand) => {
    const window = windows.focused()
    if (window) push(window, 'appCommand', chosen)
  }
  return buildAppMenuTemplate({ isDev: !isPackaged, platform, command })
}

export function buildAppMenuTemplate({ isDev, platform, command }: AppMenuOptions): MenuGroup[] {
  const isMac = platform === 'macos'
  const name = (label: string) => (isMac ? label : `&${label}`) // only elsewhere do letters open a menu
  const item = (label: string, key: string, sends: AppCommand): MenuItem => ({
    kind: 'command',
    label,
    accelerator: `${isMac ? 'Cmd' : 'Ctrl'}+${key}`,
    choose: () => command(sends),
  })
  const closeWindow: MenuItem = { kind: 'role', role: 'close-window', label: 'Close window' }
  return [
    ...(isMac ? [{ label: APP_NAME, items: [QUIT] }] : []),
    {
      label: name('File'),
      items: [item('New message', 'N', 'new-message'), SEPARATOR, closeWindow, ...(isMac ? [] : [QUIT])],
    },
    { label: name('Edit'), items: EDIT_ITEMS },
    {
      label: name('Message'),
      items: [
        item('Reply', 'R', 'reply'),
        item('Reply all', 'Shift+R', 'reply-all'),
        item('Forward', isMac ? 'Shift+F' : 'F', 'forward'), // there Cmd+F is the system's key for Find
        SEPARATOR,
        item('Search mail', 'E', 'search-mail'),
      ],
    },
    { label: name('View'), items: [...(isDev ? DEVELOPER_ITEMS : []), ...VIEW_ITEMS] },
  ]
}

const EDIT_ITEMS: readonly MenuItem[] = [
  { kind: 'role', role: 'undo' },
  { kind: 'role', role: 'redo' },
  SEPARATOR,
  { kind: 'role', role: 'cut' },
  { kind: 'role', role: 'copy' },
  { kind: 'role', role: 'paste' },
  SEPARATOR,
  { kind: 'role', role: 'select-all' },
]

/** A reload would throw away what the user writes, and its usual keys are those of Reply. */
const DEVELOPER_ITEMS: readonly MenuItem[] = [
  { kind: 'role', role: 'reload', accelerator: 'F5' },
  { kind: 'role', role: 'force-reload', accelerator: 'Shift+F5' },
  { kind: 'role', role: 'developer-tools' },
  SEPARATOR,
]

const VIEW_ITEMS: readonly MenuItem[] = [
  { kind: 'role', role: 'reset-zoom' },
  { kind: 'role', role: 'zoom-in' },
  { kind: 'role', role: 'zoom-out' },
  SEPARATOR,
  { kind: 'role', role: 'full-screen' },
]
