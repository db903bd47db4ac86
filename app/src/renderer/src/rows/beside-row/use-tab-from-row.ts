import { type RefObject, useEffect } from 'react'
import { focusStops } from '../../components/dialog/focus-stops.ts'

/**
 * A panel stands at the end of the document, hundreds of stops from its row. As with a floating bar, Shift+Tab leads from the
 * row into it, to its last button, and Tab leads back. Without a row Tab is left alone.
 */
export function useTabFromRow(row: HTMLElement | undefined, panel: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    if (!row) return
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Tab' || !panel.current) return
      const last = focusStops(panel.current).at(-1)
      const [from, to] = event.shiftKey ? [row, last] : [last, row]
      if (event.target !== from || !to?.isConnected) return
      event.preventDefault()
      to.focus()
    }
    window.addEventListener('keydown', press, true) // before the list, which leads to its own bar
    return () => window.removeEventListener('keydown', press, true)
  }, [row, panel])
}
