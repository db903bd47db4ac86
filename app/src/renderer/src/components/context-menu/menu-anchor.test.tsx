/*
 * Checks the anchor that a row passes on when its menu is asked for by pointer or by key, and
 * which element is to get the focus back.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { menuable, menuFocusTarget } from './menu-anchor.ts'

/**
 * Asks for the menu in three ways that count and one that doesn't: F10 without Shift must add no
 * fourth anchor.
 */
function openedFrom(row: HTMLElement, control: HTMLElement, open: ReturnType<typeof vi.fn>) {
  vi.spyOn(row, 'getBoundingClientRect').mockReturnValue(new DOMRect(20, 48, 1160, 134))
  fireEvent.contextMenu(control, { clientX: 340, clientY: 86 })
  fireEvent.keyDown(control, { key: 'ContextMenu' })
  fireEvent.keyDown(control, { key: 'F10', shiftKey: true })
  fireEvent.keyDown(control, { key: 'F10' })
  return open.mock.calls.map(([at]) => at)
}

test('a menu asked for on a control belongs to the row and gives the focus back to the control', () => {
  const open = vi.fn()
  render(
    <div data-testid="row" {...menuable(open)}>
      <button type="button">
        <b>Reply</b>
      </button>
    </div>,
  )
  const row = screen.getByTestId('row')
  const target = { element: row, focusTarget: screen.getByRole('button') }
  // A key has no pointer position, so the point comes from the row's box: 20 + 24 = 44 across, and
  // its bottom edge, 48 + 134 = 182, down.
  const byKey = { x: 44, y: 182, ...target }
  expect(openedFrom(row, screen.getByText('Reply'), open)).toEqual([{ x: 340, y: 86, ...target }, byKey, byKey])
})

test('a row without a control under the pointer is made able to take the focus itself', () => {
  // The button lies around the row, not in it: the search upwards from the `b` finds it, but it is
  // turned down because the row doesn't contain it.
  document.body.innerHTML = '<button><span><b>Invoice</b></span></button>'
  const row = document.querySelector('span') as HTMLElement
  expect(menuFocusTarget(document.querySelector('b') as Element, row)).toBe(row)
  expect(row.tabIndex).toBe(-1)
})
