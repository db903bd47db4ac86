import { type RefObject, useEffect, useEffectEvent } from 'react'
import type { MenuAnchor } from './menu-anchor.ts'

/** A row under the pointer may stand out by that much, in px. */
const LIFT = 1

/**
 * A menu stands at a point of the window, so it closes when the page beneath moves. When others come in above its row, the list
 * is scrolled for the row to stay: that moves nothing.
 */
export function useCloseOnMove(menu: RefObject<Element | null>, { element: row }: MenuAnchor, close: () => void): void {
  const closeNow = useEffectEvent(close)
  useEffect(() => {
    const top = () => row?.getBoundingClientRect().top ?? 0
    const topBefore = top()
    let timer: ReturnType<typeof setTimeout> | undefined
    const scroll = ({ target }: Event) => {
      if (!(target instanceof Node) || menu.current?.contains(target)) return
      clearTimeout(timer)
      timer = setTimeout(() => {
        const isStill = row && target.contains(row) && Math.abs(top() - topBefore) <= LIFT
        if (!isStill) closeNow()
      }) // by then the list has put its rows in their places
    }
    const resize = () => closeNow()
    window.addEventListener('scroll', scroll, true)
    window.addEventListener('resize', resize)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('scroll', scroll, true)
      window.removeEventListener('resize', resize)
    }
  }, [menu, row])
}
