import type { KeyboardEvent, MouseEvent } from 'react'
import { CAN_TAKE_FOCUS } from '../dialog/focus-stops.ts'

/** Where a menu, or anything else that opens beside a row, was asked for. */
export interface MenuAnchor {
  /** In the window, in px. */
  readonly x: number
  readonly y: number
  /** The row or card that it belongs to. */
  readonly element?: Element
  /** Has the focus again when the menu closes. */
  readonly focusTarget?: Element
}

export interface Menuable {
  readonly tabIndex: -1
  readonly onContextMenu: (event: MouseEvent) => void
  readonly onKeyDown: (event: KeyboardEvent) => void
}

/**
 * Lets a row open its menu by a right-click, the Menu key and Shift+F10. The row is no stop for Tab by this. One with keys
 * of its own runs this handler first: see `composeKeyHandlers`.
 */
export function menuable(onOpen: (at: MenuAnchor) => void): Menuable {
  const open = (event: MouseEvent | KeyboardEvent, x: number, y: number) => {
    event.preventDefault()
    event.stopPropagation()
    const element = event.currentTarget
    onOpen({ x, y, element, focusTarget: menuFocusTarget(event.target as Element, element) })
  }
  return {
    tabIndex: -1,
    onContextMenu: (event) => open(event, event.clientX, event.clientY),
    onKeyDown(event) {
      if (event.key !== 'ContextMenu' && !(event.key === 'F10' && event.shiftKey)) return
      const { left, bottom } = event.currentTarget.getBoundingClientRect()
      open(event, left + 24, bottom)
    },
  }
}

/** The control inside the row that the request came from, else the row, which is made able to take the focus. */
export function menuFocusTarget(source: Element, owner: Element): Element {
  const control = source.closest(CAN_TAKE_FOCUS)
  if (control && owner.contains(control)) return control
  if (!canTakeFocus(owner)) owner.setAttribute('tabindex', '-1')
  return owner
}

export function canTakeFocus(element: Element | undefined): element is HTMLElement {
  return element?.matches(CAN_TAKE_FOCUS) ?? false
}
