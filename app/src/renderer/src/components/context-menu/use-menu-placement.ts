import { type RefObject, useLayoutEffect, useState } from 'react'
import type { MenuAnchor } from './menu-anchor.ts'
import { type MenuPlacement, placeMenu } from './menu-placement.ts'

/** Null until the panel has been drawn, hidden, and measured. */
export function useMenuPlacement(panel: RefObject<HTMLElement | null>, { x, y }: MenuAnchor): MenuPlacement | null {
  const [placed, setPlaced] = useState<MenuPlacement | null>(null)
  useLayoutEffect(() => {
    if (!panel.current) return
    const { offsetWidth: width, offsetHeight: height } = panel.current // not its box, which the entrance shrinks
    setPlaced(placeMenu({ x, y }, { width, height }, { width: innerWidth, height: innerHeight }))
  }, [panel, x, y])
  return placed
}
