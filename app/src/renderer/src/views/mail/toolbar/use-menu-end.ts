import { type RefObject, useEffect, useEffectEvent } from 'react'

export interface MenuEnd {
  readonly onEscape: () => void
  readonly onPressOutside: () => void
}

/**
 * What ends an open menu. It listens from the beginning and not only while the menu is open: listeners on the window hear a
 * key in the order in which they came, and this one must hear Escape before any layer around the menu does.
 */
export function useMenuEnd(isOpen: boolean, menu: RefObject<HTMLElement | null>, end: MenuEnd): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (!isOpen || event.key !== 'Escape') return
    event.preventDefault()
    event.stopImmediatePropagation()
    end.onEscape()
  })
  const point = useEffectEvent(({ target }: MouseEvent) => {
    if (isOpen && !(target instanceof Node && menu.current?.contains(target))) end.onPressOutside()
  })
  useEffect(() => {
    const hearKey = (event: KeyboardEvent) => press(event)
    const hearPress = (event: MouseEvent) => point(event)
    window.addEventListener('keydown', hearKey, true)
    window.addEventListener('mousedown', hearPress, true)
    return () => {
      window.removeEventListener('keydown', hearKey, true)
      window.removeEventListener('mousedown', hearPress, true)
    }
  }, [])
}
