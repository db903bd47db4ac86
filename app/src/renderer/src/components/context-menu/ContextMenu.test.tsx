/*
 * Opens the menu from a real row and follows focus, keys and clicks through to the end. The row,
 * the close handler and the items all write to one shared log, so a single comparison proves both
 * what happened and in which order. `openMenu` has to come first in a test, since it also empties
 * that log.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import type { MenuItem } from '../menu/menu-items.ts'
import { ContextMenu } from './ContextMenu.tsx'
import { type MenuAnchor, menuable } from './menu-anchor.ts'

const happened: string[] = []

/** The row opens the menu. */
function List({ items }: { items: MenuItem[] }) {
  const [at, setAt] = useState<MenuAnchor | null>(null)
  // Notes who has the focus at the moment of the call, which shows that it went back before the
  // menu closed.
  const close = () => {
    happened.push(`closed, ${focused()} has the focus`)
    setAt(null)
  }
  return (
    <>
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

/**
 * The first entry is disabled, so the focus starts on Reply, and ArrowUp from there passes over
 * Read and wraps round to Hide.
 */
const ITEMS = [item('Read', { disabled: true }), item('Reply'), item('Right', { check: true }), item('Hide')]

function openMenu(): HTMLElement {
  render(<List items={ITEMS} />)
  const row = screen.getByRole('button', { name: 'Row' })
  row.focus()
  fireEvent.contextMenu(row)
  // Focusing the row has just logged "focus back", and earlier tests may have left entries too.
  happened.length = 0
  return screen.getByRole('menu')
}

const focused = () => document.activeElement?.textContent
/**
 * Keys go to whatever has the focus, as from a keyboard. The result is false when a handler
 * prevented the default.
 */
const press = (key: string, more: object = {}) => fireEvent.keyDown(document.activeElement as Element, { key, ...more })

test('the focus goes back, the menu closes, and only then the item runs, once', () => {
  openMenu()
  expect(focused()).toBe('Reply')
  press('ArrowUp')
  expect(focused()).toBe('Hide')
  press('Enter', { repeat: true }) // the key that opened the menu is still held
  expect(happened).toEqual([])
  press('Enter')
  expect(happened).toEqual(['focus back', 'closed, Row has the focus', 'ran Hide'])
  expect(screen.queryByRole('menu')).toBeNull()
})

test('a disabled item can be pointed at, not run', () => {
  openMenu()
  const disabled = screen.getByRole('menuitem', { name: 'Read' })
  fireEvent.pointerMove(disabled)
  fireEvent.click(disabled)
  press(' ')
  expect(happened).toEqual([])
  // Leads to Reply only if the pointer had moved the cursor to Read; from Reply it would have gone
  // on to Right.
  press('ArrowDown')
  expect(focused()).toBe('Reply')
})

test('no key gets out but Tab, which goes on from the row', () => {
  const behind = vi.fn()
  // The window comes last as an event bubbles, so this hears each key that the menu doesn't stop.
  window.addEventListener('keydown', behind)
  openMenu()
  press('j')
  press('Escape')
  expect(behind).not.toHaveBeenCalled()
  expect(focused()).toBe('Row')
  // Escape has closed the menu, so Tab needs it opened again.
  fireEvent.contextMenu(screen.getByRole('button', { name: 'Row' }))
  expect(press('Tab')).toBe(true) // the browser's own step follows
  expect(focused()).toBe('Row')
  expect(screen.queryByRole('menu')).toBeNull()
  window.removeEventListener('keydown', behind)
})

test('whatever happens outside closes it, what happens inside does not', () => {
  const menu = openMenu()
  fireEvent.scroll(menu)
  fireEvent.mouseDown(screen.getByRole('menuitem', { name: 'Hide' }))
  expect(happened).toEqual([])
  const outside = screen.getByRole('button', { name: 'After' })
  // The press doesn't bubble past this button, yet the menu must still close.
  outside.addEventListener('mousedown', (event) => event.stopPropagation())
  fireEvent.mouseDown(outside)
  expect(screen.queryByRole('menu')).toBeNull()
  expect(focused()).toBe('Row')
})
