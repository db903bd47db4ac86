import type { MenuItem } from '@tolvane/desktop/desktop.ts'
import { choose } from '@tolvane/testkit/fake-desktop.ts'
import { expect, test } from 'vitest'
import type { AppCommand } from '#shared/bridge.ts'
import { buildAppMenuTemplate } from './app-menu.ts'

const PLATFORMS = ['linux', 'windows', 'macos'] as const

const keysOf = (items: readonly MenuItem[]) =>
  items.flatMap((item) => (item.kind !== 'separator' && item.accelerator ? [item.accelerator] : []))

test.each([
  ['New message', 'Ctrl+N', 'Cmd+N', 'new-message'],
  ['Reply', 'Ctrl+R', 'Cmd+R', 'reply'],
  ['Reply all', 'Ctrl+Shift+R', 'Cmd+Shift+R', 'reply-all'],
  ['Forward', 'Ctrl+F', 'Cmd+Shift+F', 'forward'],
  ['Search mail', 'Ctrl+E', 'Cmd+E', 'search-mail'],
] as const)('"%s" has its key on each platform and sends its command', (label, key, macKey, command) => {
  for (const platform of PLATFORMS) {
    const sent: AppCommand[] = []
    const menu = buildAppMenuTemplate({ isDev: true, platform, command: (chosen) => sent.push(chosen) })
    const items = menu.flatMap((group) => group.items)
    choose(items, label)
    expect(sent).toEqual([command])
    expect(keysOf(items.filter((item) => 'label' in item && item.label === label))).toEqual([
      platform === 'macos' ? macKey : key,
    ])
  }
})

test('no key is given twice, and only a development build can reload', () => {
  for (const platform of PLATFORMS) {
    for (const isDev of [true, false]) {
      const items = buildAppMenuTemplate({ isDev, platform, command: () => {} }).flatMap((group) => group.items)
      const keys = keysOf(items)
      expect(new Set(keys).size).toBe(keys.length)
      expect(items.some((item) => item.kind === 'role' && item.role === 'reload')).toBe(isDev)
    }
  }
})
