import { type RefObject, useEffect } from 'react'
import { focusStops } from '../components/dialog/focus-stops.ts'

/**
 * For a bar that comes while the user works far away from it: one Shift+Tab leads there from where the focus is then, and Tab
 * leads back. As soon as the user goes anywhere else, both mean what they always do.
 */
export function useShortWay(bar: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const [element, from] = [bar.current, document.activeElement]
    if (!element || !(from instanceof HTMLElement) || from === document.body) return
    const isInBar = ({ target }: Event) => element.contains(target as Node)
    const go = (event: KeyboardEvent, to: HTMLElement | undefined) => {
      event.preventDefault()
      to?.focus()
    }
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Tab' || event.defaultPrevented) return
      if (event.shiftKey && event.target === from) go(event, focusStops(element)[0])
      if (event.shiftKey || !isInBar(event) || !from.isConnected) return
      go(event, from)
      end()
    }
    const move = (event: FocusEvent) => {
      if (event.target !== from && !isInBar(event)) end()
    }
    const end = () => {
      document.removeEventListener('keydown', press)
      document.removeEventListener('focusin', move)
    }
    document.addEventListener('keydown', press)
    document.addEventListener('focusin', move)
    return end
  }, [bar])
}
