import type { MenuGroup, MenuItem } from '@tolvane/desktop/desktop.ts'

const SEPARATOR: MenuItem = { kind: 'separator' }

/** The menu of every window, and with it the keys that work in each. */
export function buildAppMenuTemplate({ isDev }: { readonly isDev: boolean }): MenuGroup[] {
  return [
    {
      label: '&File',
      items: [
        { kind: 'role', role: 'close-window', label: 'Close window' },
        { kind: 'role', role: 'quit' },
      ],
    },
    {
      label: '&Edit',
      items: [
        { kind: 'role', role: 'undo' },
        { kind: 'role', role: 'redo' },
        SEPARATOR,
        { kind: 'role', role: 'cut' },
        { kind: 'role', role: 'copy' },
        { kind: 'role', role: 'paste' },
        SEPARATOR,
        { kind: 'role', role: 'select-all' },
      ],
    },
    {
      label: '&View',
      items: [
        ...(isDev ? DEVELOPER_ITEMS : []),
        { kind: 'role', role: 'reset-zoom' },
        { kind: 'role', role: 'zoom-in' },
        { kind: 'role', role: 'zoom-out' },
        SEPARATOR,
        { kind: 'role', role: 'full-screen' },
      ],
    },
  ]
}

/** A reload would throw away what the user writes, and its usual keys are those of Reply. */
const DEVELOPER_ITEMS: readonly MenuItem[] = [
  { kind: 'role', role: 'reload', accelerator: 'F5' },
  { kind: 'role', role: 'force-reload', accelerator: 'Shift+F5' },
  { kind: 'role', role: 'developer-tools' },
  SEPARATOR,
]
