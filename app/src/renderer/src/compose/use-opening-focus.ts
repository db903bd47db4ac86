import { type RefObject, useLayoutEffect, useRef } from 'react'

export interface OpeningFocus {
  /** What gets the focus. None for a draft that nobody has asked for: it turned up while the user does something. */
  readonly place: RefObject<HTMLTextAreaElement | HTMLButtonElement | null> | null
  /** Raised to ask for the focus again. */
  readonly focusKey: number
  readonly isOnItsWay: boolean
}

/**
 * Brings the focus into a draft that has just opened, to the end of its text. Each key counts once, also for a draft that is
 * on its way out at that moment: it doesn't take the focus later.
 */
export function useOpeningFocus({ place, focusKey, isOnItsWay }: OpeningFocus): void {
  const claimed = useRef(-1)
  useLayoutEffect(() => {
    if (focusKey <= claimed.current) return
    claimed.current = focusKey
    const element = place?.current
    if (isOnItsWay || !element) return
    if (element instanceof HTMLTextAreaElement) element.setSelectionRange(element.value.length, element.value.length)
    element.focus()
  }, [place, focusKey, isOnItsWay])
}
