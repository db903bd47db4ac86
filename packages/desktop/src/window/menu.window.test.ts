/*
 * Drives the menu with real key presses and mouse clicks in one test window and looks at what
 * comes of them. Commands push their label to `chosen`, and a listener in the page collects in
 * `keys` the keys that get through to it. Both lists are emptied and the input is focused before
 * each test, but the page, its text and its zoom carry over from one test to the next.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { MenuGroup } from '../desktop.ts'
import { MAIN, openTestWindows, type TestWindows } from '../testing/windows.ts'
import type { EngineWindow } from './window.ts'

const chosen: string[] = []
const command = (label: string, accelerator?: string) => {
  // Without an accelerator the property is left out altogether, as an application would do.
  return { kind: 'command', label, ...(accelerator && { accelerator }), choose: () => chosen.push(label) } as const
}
/**
 * "Edit" has no access key, so the tests reach it with F10 and Right. Reload moves to F5, which
 * leaves Ctrl+R without an item, and "shift+ctrl+r" has to be found as "Ctrl+Shift+R".
 */
const menu: MenuGroup[] = [
  { label: '&File', items: [command('New', 'Ctrl+N'), { kind: 'separator' }, { kind: 'role', role: 'quit' }] },
  {
    label: 'Edit',
    items: [
      { kind: 'role', role: 'select-all' },
      { kind: 'role', role: 'cut' },
      { kind: 'role', role: 'paste' },
    ],
  },
  {
    label: '&View',
    items: [
      { kind: 'role', role: 'reload', accelerator: 'F5' },
      { kind: 'role', role: 'zoom-in' },
      command('All', 'shift+ctrl+r'),
    ],
  },
]

let system: TestWindows
let window: EngineWindow
/**
 * The last part is the key and those before it are held: 'control+shift+r' presses r with control
 * and shift. 'Alt' alone is a key with nothing held.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) await window.page.pressKey(key.split('+').at(-1) ?? '', key.split('+').slice(0, -1))
}
const inPage = (expression: string) => window.page.evaluate(expression)
const menuIsOpen = () => inPage(`document.querySelector('tolvane-menu') !== null`)

beforeAll(async () => {
  // Assigned without a declaration, `keys` is a global that `inPage` can read. The listener
  // captures on the window, ahead of the elements in the page.
  const script = `keys = []; addEventListener('keydown', (event) => { if (event.key) keys.push(event.key) }, true)`
  system = await openTestWindows('<input value="some text">', script, { quit: () => chosen.push('quit') })
  system.setMenu(menu)
  window = system.windows.open(MAIN, {}) as EngineWindow
  await window.loaded
})
beforeEach(async () => {
  // Emptied in place, because the items push to this same array.
  chosen.length = 0
  await inPage(`keys.length = 0; document.querySelector('input').focus()`)
})
afterAll(() => system.end())

// A menu opens with its first item marked. Down from New skips the separator and lands on Quit,
// and Up from the first item of View goes round to the last, All.
test.each([
  ['its own key', ['control+n'], ['New']],
  ['its key with the modifiers in another order', ['control+shift+r'], ['All']],
  ['a usual key', ['control+q'], ['quit']],
  ['Alt and arrows', ['Alt', 'Down', 'Enter'], ['New']],
  ['F10, and past a separator', ['F10', 'Enter', 'Down', 'Enter'], ['quit']],
  ['an access key', ['alt+v', 'Up', 'Enter'], ['All']],
  ['an access key in the bar', ['Alt', 'v', 'Down', 'Down', 'Enter'], ['All']],
  ['nothing after Escape', ['alt+f', 'Escape', 'Escape', 'Enter'], []],
])('%s chooses an item', async (_how, keys, items) => {
  await press(...keys)
  // The choice travels from the page to this process, so it can arrive after the key press has
  // returned.
  await expect.poll(() => chosen).toEqual(items)
  expect(await menuIsOpen()).toBe(false)
})

test('the page hears none of the menu’s keys, and keeps its focus', async () => {
  await press('control+n', 'alt+f', 'Down')
  expect(await menuIsOpen()).toBe(true)
  // The menu works without taking the focus, which edit items rely on to find their field.
  expect(await inPage('document.activeElement.localName')).toBe('input')
  await press('Escape', 'Escape', 'k')
  expect(await inPage('keys')).toEqual(['k'])
})

test('edit items work on the field that has the focus', async () => {
  await inPage(`document.querySelector('input').value = 'some text'`)
  await press('F10', 'Right', 'Enter', 'Enter') // all
  await press('F10', 'Right', 'Enter', 'Down', 'Enter') // cut
  // The cut has to be done before pasting starts, or the clipboard might not hold the text yet.
  await expect.poll(() => inPage(`document.querySelector('input').value`)).toBe('')
  // Up goes round from the first item to Paste, the last. The caret stays behind the pasted text,
  // so the second paste is added to the first.
  for (const _time of [1, 2]) await press('F10', 'Right', 'Enter', 'Up', 'Enter') // paste
  await expect.poll(() => inPage(`document.querySelector('input').value`)).toBe('some textsome text')
})

test('a text field has a menu of its own, other places have none', async () => {
  const { x, y } = (await inPage(`document.querySelector('input').getBoundingClientRect().toJSON()`)) as {
    x: number
    y: number
  }
  // This far from the corner of the input the click lands outside it.
  await window.page.clickMouse(x + 300, y + 300, 'right')
  expect(await menuIsOpen()).toBe(false)
  // Cut needs a selection to work on.
  await inPage(`document.querySelector('input').select()`)
  await window.page.clickMouse(x + 10, y + 10, 'right')
  expect(await menuIsOpen()).toBe(true)
  // The menu opens where the click was, so its first item lies a little to the right and below.
  await window.page.clickMouse(x + 30, y + 25) // the first item: cut
  await expect.poll(() => inPage(`document.querySelector('input').value`)).toBe('')
  await window.page.clickMouse(x + 10, y + 10, 'right')
  await window.page.clickMouse(x + 300, y + 300)
  expect(await menuIsOpen()).toBe(false)
  expect(await inPage('document.activeElement.localName')).toBe('input')
})

test('zoom works from the menu and by its key', async () => {
  await press('alt+v', 'Down', 'Enter')
  await expect.poll(() => inPage('devicePixelRatio')).toBeCloseTo(1.1)
  // The menu has no item for actual size: the engine follows this key by itself.
  await press('control+0')
  await expect.poll(() => inPage('devicePixelRatio')).toBe(1)
})

test('the browser’s own keys do nothing', async () => {
  await press(
    'control+t',
    'control+shift+n',
    'control+p',
    'control+s',
    'control+w',
    'control+r',
    'F11',
    'control+shift+i',
    'F3',
  )
  // None of the nine belongs to an item here, so the page gets them all. Ctrl+W and F11, for
  // example, are keys of roles that this menu leaves out.
  expect(await inPage('keys')).toHaveLength(9)
  // A new tab or window would be a second target, and a closed one would be missing.
  const targets = await window.tab?.engine.send('Target.getTargets')
  expect(targets?.targetInfos.map(({ type }) => type)).toEqual(['page'])
})

test('reload loads the page again', async () => {
  // A global lives only as long as its page, so its absence proves the reload.
  await inPage('isOld = true')
  await press('F5')
  // An expression can fail while the page is being replaced. The empty string then makes the poll
  // try again.
  await expect.poll(() => inPage('typeof isOld').catch(() => '')).toBe('undefined')
})
