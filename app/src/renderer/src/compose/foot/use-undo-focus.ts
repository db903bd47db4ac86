import { type RefObject, useLayoutEffect, useRef } from 'react'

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
    const focused = document.activeElement
    const isHere = focused === document.body || button.current?.closest('.composer')?.contains(focused)
    if (isHere) button.current?.focus()
  }, [queuedAt])
  return button
}
