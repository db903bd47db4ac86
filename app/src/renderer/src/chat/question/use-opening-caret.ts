import { type RefObject, useLayoutEffect } from 'react'

/** What closes as the panel opens, such as a menu, may take the focus back for itself. */
const TRIES = 3

/** Brings the caret into the box of a panel that opens, before the next key can reach the row behind it. */
export function useOpeningCaret(box: RefObject<HTMLTextAreaElement | null>): void {
  useLayoutEffect(() => {
    const element = box.current
    let frame = 0
    const take = (triesLeft: number) => {
      if (document.activeElement !== element) element?.focus()
      if (triesLeft > 0) frame = requestAnimationFrame(() => take(triesLeft - 1))
    }
    const stop = () => cancelAnimationFrame(frame)
    take(TRIES)
    element?.addEventListener('keydown', stop) // Escape gives the focus away again
    return () => {
      stop()
      element?.removeEventListener('keydown', stop)
    }
  }, [box])
}
