import { type RefObject, useLayoutEffect, useRef } from 'react'
import { isFocusHere } from '../is-focus-here.ts'

/**
 * Brings the focus to Undo when this composer has just queued its draft: `queuedAt` says when, and is null while no Undo is
 * there. A draft that was queued before it opened, or by another window, leaves the focus alone.
 */
export function useUndoFocus(queuedAt: number | null): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null)
  const known = useRef(queuedAt)
  useLayoutEffect(() => {
    if (queuedAt === null || queuedAt === known.current) return
    known.current = queuedAt
    if (isFocusHere(button.current)) button.current?.focus()
  }, [queuedAt])
  return button
}
