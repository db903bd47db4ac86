import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import type { MenuItem } from '../menu/menu-items.ts'
import { ContextMenu } from './ContextMenu.tsx'
import { type MenuAnchor, menuable } from './menu-anchor.ts'

const happened: string[] = []

/** Three stops for Tab; the row around the second opens the menu. */
function List({ items }: { items: MenuItem[] }) {
  const [at, setAt] = useState<MenuAnchor | null>(null)
  const close = () => {
    happened.push(`closed, ${document.activeElement?.textContent} has the focus`)
    setAt(null)
  }
  return (
    <>
      <button type="button">Before</button>
      <div {...menuable(setAt)}>
        <button type="button" onFocus={() => happened.push('focus back')}>
          Row
        </button>
      </div>
      <button type="button">After</button>
      {at && <ContextMenu at={at} items={items} onClose={close} />}
    </>
  )
}

function item(label: string, more: object = {}): MenuItem {
  return { kind: 'item', id: label, label, disabled: false, run: () => happened.push(`ran ${label}`), ...more }
}

const ITEMS = [item('Read', { disabled: true }), item('Reply'), item('Right', { check: true }), item('Hide')]

function openMenu(): HTMLElement {
  render(<List items={ITEMS} />)
  const row = screen.getByRole('button', { name: 'Row' })
  row.focus()
  fireEvent.contextMenu(row)
  happened.length = 0
  return screen.getByRole('menu')
}

const current = (menu: HTMLElement) => document.getElementById(menu.getAttribute('aria-activedescendant') ?? '')

test('the focus goes back, the menu closes, and only then the item runs', () => {
  const menu = openMenu()
  expect(current(menu)?.textContent).toBe('Reply')
  fireEvent.keyDown(menu, { key: 'ArrowUp' })
  expect(current(menu)?.textContent).toBe('Hide')
  fireEvent.keyDown(menu, { key: 'Enter' })
  expect(happened).toEqual(['focus back', 'closed, Row has the focus', 'ran Hide'])
  expect(screen.queryByRole('menu')).toBeNull()
})

test('a disabled item can be pointed at, not run', () => {
  const menu = openMenu()
  const disabled = screen.getByRole('menuitem', { name: 'Read' })
  fireEvent.pointerEnter(disabled)
  fireEvent.click(disabled)
  fireEvent.keyDown(menu, { key: ' ' })
  expect(happened).toEqual([])
  fireEvent.keyDown(menu, { key: 'ArrowDown' })
  expect(current(menu)?.textContent).toBe('Reply')
})

test('Enter on a row that a press has focused runs its item once', () => {
  openMenu()
  const row = screen.getByRole('menuitemradio', { checked: true })
  fireEvent.pointerEnter(row)
  fireEvent.keyDown(row, { key: 'Enter' })
  expect(happened.filter((line) => line.startsWith('ran'))).toEqual(['ran Right'])
})

test.each([
  ['Tab', false, 'After'],
  ['Tab', true, 'Before'],
  ['Escape', false, 'Row'],
])('%s, with Shift: %s, leads to %s', (key, shiftKey, name) => {
  fireEvent.keyDown(openMenu(), { key, shiftKey })
  expect(document.activeElement?.textContent).toBe(name)
  expect(screen.queryByRole('menu')).toBeNull()
})

test('whatever happens outside closes it, what happens inside does not', () => {
  const menu = openMenu()
  fireEvent.scroll(menu)
  fireEvent.mouseDown(screen.getByRole('menuitem', { name: 'Hide' }))
  expect(happened).toEqual([])
  const outside = screen.getByRole('button', { name: 'After' })
  const keepToItself = vi.fn((event: Event) => event.stopPropagation())
  outside.addEventListener('mousedown', keepToItself)
  fireEvent.mouseDown(outside)
  expect(screen.queryByRole('menu')).toBeNull()
  expect(document.activeElement?.textContent).toBe('Row')
})
