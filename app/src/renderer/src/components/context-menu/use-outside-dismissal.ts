import { type RefObject, useEffect, useEffectEvent } from 'react'

/** All that happens outside the panel ends the menu, heard before the page's own handlers, which may keep it to themselves. */
export function useOutsideDismissal(panel: RefObject<HTMLElement | null>, dismiss: () => void): void {
  const end = useEffectEvent((event: Event) => {
    const isInside = event.target instanceof Node && panel.current?.contains(event.target)
    if (!isInside) dismiss()
  })
  useEffect(() => {
    const triggers = ['mousedown', 'contextmenu', 'scroll', 'resize']
    const listen = (event: Event) => end(event)
    for (const trigger of triggers) window.addEventListener(trigger, listen, true)
    return () => {
      for (const trigger of triggers) window.removeEventListener(trigger, listen, true)
    }
  }, [])
}
