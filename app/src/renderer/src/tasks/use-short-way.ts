import { type RefObject, useEffect } from 'react'
import { focusStops } from '../components/dialog/focus-stops.ts'

/**
 * For a bar that comes while the user works far away from it: one Shift+Tab leads there from where the focus is then, and Tab
 * leads back. As soon as the user goes anywhere else, both mean what they always do. `isShown` is for a bar whose element is
 * always there.
 */
export function useShortWay(bar: RefObject<HTMLElement | null>, isShown = true): void {
  useEffect(() => {
    const element = bar.current
    let from = focusedElement()
    if (!isShown || !element || !from) return
    const isInBar = ({ target }: Event) => element.contains(target as Node)
    const go = (event: KeyboardEvent, to: HTMLElement | null | undefined) => {
      if (!to) return
      event.preventDefault()
      to.focus()
    }
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Tab' || event.defaultPrevented) return
      if (event.shiftKey && event.target === from) go(event, focusStops(element)[0])
      if (event.shiftKey || !isInBar(event) || !from?.isConnected) return
      go(event, from)
      end()
    }
    const move = (event: FocusEvent) => {
      if (event.target === from || isInBar(event)) return
      if (from?.isConnected) end()
      else from = focusedElement() // a row has gone, and the next one has its place
    }
    const end = () => {
      document.removeEventListener('keydown', press)
      document.removeEventListener('focusin', move)
    }
    document.addEventListener('keydown', press)
    document.addEventListener('focusin', move)
    return end
  }, [bar, isShown])
}

function focusedElement(): HTMLElement | null {
  const { activeElement } = document
  return activeElement instanceof HTMLElement && activeElement !== document.body ? activeElement : null
}
