import { type RefObject, useEffect } from 'react'
import { focusStops } from '../components/dialog/focus-stops.ts'

/**
 * For a bar that comes while the user works far away from it: Shift+Tab leads into it from where the focus is then, and Tab
 * leads back. As soon as the user goes anywhere else, both mean what they always do. `isShown` is for a bar whose element is
 * always there.
 */
export function useShortWay(bar: RefObject<HTMLElement | null>, isShown = true): void {
  useEffect(() => {
    const element = bar.current
    let from = focusedElement()
    if (!isShown || !element || !from) return
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Tab' || event.defaultPrevented) return
      const end = focusStops(element).at(-1)
      const next = event.shiftKey ? event.target === from && end : event.target === end && from?.isConnected && from
      if (!next) return
      event.preventDefault()
      next.focus()
      if (!event.shiftKey) forget()
    }
    const move = (event: FocusEvent) => {
      if (event.target === from || element.contains(event.target as Node)) return
      if (from?.isConnected) forget()
      else from = focusedElement() // a row has gone, and the next one has its place
    }
    const forget = () => {
      document.removeEventListener('keydown', press)
      document.removeEventListener('focusin', move)
    }
    document.addEventListener('keydown', press)
    document.addEventListener('focusin', move)
    return forget
  }, [bar, isShown])
}

function focusedElement(): HTMLElement | null {
  const { activeElement } = document
  return activeElement instanceof HTMLElement && activeElement !== document.body ? activeElement : null
}
