import { expect, onTestFinished, test } from 'vitest'
import { MAIN, openTestWindows } from '../testing/windows.ts'
import type { EngineWindow } from '../window/window.ts'

test('a reader finds the menu, and hears where the keys lead', async () => {
  const system = await openTestWindows('<input value="some text">')
  onTestFinished(() => system.end())
  const choose = () => {}
  system.setMenu([
    {
      label: '&File',
      items: [{ kind: 'command', label: 'New', accelerator: 'Ctrl+N', choose }, { kind: 'separator' }],
    },
    { label: '&View', items: [{ kind: 'command', label: 'All', choose }] },
  ])
  const window = system.windows.open(MAIN, {}) as EngineWindow
  await window.loaded
  await window.tab?.send('Accessibility.enable')
  const read = async () => {
    const tree = await window.tab?.send('Accessibility.getFullAXTree', {})
    return tree?.nodes.filter(({ ignored }) => !ignored).map(({ role, name }) => `${role?.value}: ${name?.value ?? ''}`)
  }
  await window.page.pressKey('F10', [])
  const bar = ['menubar: ', 'menuitem: File', 'menuitem: View', 'StaticText: File, menu']
  await expect.poll(read).toEqual(expect.arrayContaining(bar))
  await window.page.pressKey('Enter', [])
  const list = ['menu: File', 'menuitem: New Ctrl+N', 'StaticText: New, Ctrl+N']
  await expect.poll(read).toEqual(expect.arrayContaining(list))
})
