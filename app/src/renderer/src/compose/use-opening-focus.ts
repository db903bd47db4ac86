import { type RefObject, useLayoutEffect, useRef } from 'react'

export interface OpeningFocus {
  /** The field that gets the caret. None for a draft that nobody has asked for: it turned up while the user does something. */
  readonly field: RefObject<HTMLTextAreaElement | null> | null
  /** Raised to ask for the caret again. */
  readonly focusKey: number
  readonly isEditable: boolean
}

/**
 * Brings the caret into a draft that has just opened, to the end of its text. Each key counts once, also for a draft that
 * can't be edited at that moment: it doesn't take the caret later.
 */
export function useOpeningFocus({ field, focusKey, isEditable }: OpeningFocus): void {
  const claimed = useRef(-1)
  useLayoutEffect(() => {
    if (focusKey <= claimed.current) return
    claimed.current = focusKey
    const input = field?.current
    if (!isEditable || !input) return
    input.setSelectionRange(input.value.length, input.value.length)
    input.focus()
  }, [field, focusKey, isEditable])
}
