import { type RefObject, useEffect, useEffectEvent } from 'react'
import { inertBackground } from './inert-background.ts'
import { rememberOpener, returnFocus, useOpener } from './opener.ts'

/**
 * What every modal layer does while it is in the document: the rest of the window is inert, and the focus goes back to
 * where it was. `layer` is the element that stands in the body; `takeFocus` brings the focus into it.
 */
export function useModalLayer(layer: RefObject<HTMLElement | null>, takeFocus: () => void): void {
  const opener = useOpener()
  const enter = useEffectEvent(takeFocus)
  useEffect(() => {
    if (!layer.current) return
    rememberOpener(layer.current, opener)
    enter()
    const wakeBackground = inertBackground(layer.current)
    return () => {
      wakeBackground() // first: nothing inert takes the focus
      returnFocus(opener)
    }
  }, [layer, opener])
}
