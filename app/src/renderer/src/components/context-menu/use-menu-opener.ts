import { useMemo } from 'react'
import { canTakeFocus, type MenuAnchor } from './menu-anchor.ts'

/** What has the focus again when the menu closes. Read while drawing, before the menu itself takes the focus. */
export function useMenuOpener({ element, focusTarget }: MenuAnchor): { readonly current: HTMLElement | null } {
  return useMemo(() => ({ current: menuOpener(element, focusTarget) }), [element, focusTarget])
}

function menuOpener(element: Element | undefined, focusTarget: Element | undefined): HTMLElement | null {
  if (canTakeFocus(focusTarget)) return focusTarget
  const focused = document.activeElement instanceof HTMLElement ? document.activeElement : null
  const isInside = focused !== null && element?.contains(focused)
  return !isInside && canTakeFocus(element) ? element : focused
}
