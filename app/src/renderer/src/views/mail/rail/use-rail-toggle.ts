import { type RefObject, useEffect, useRef } from 'react'
import type { ViewPrefsAccess } from '../../../window/use-view-prefs.ts'

export interface RailToggle {
  readonly isHidden: boolean
  readonly hide: () => void
  readonly show: () => void
  readonly hideRef: RefObject<HTMLButtonElement | null>
  readonly showRef: RefObject<HTMLButtonElement | null>
}

/**
 * The user can hide the rail for good. Each of the two buttons goes with its press, so the focus moves on to the other; over
 * an open mail, which covers that one, it moves to the mail.
 */
export function useRailToggle({ prefs, update }: ViewPrefsAccess, mail: RefObject<HTMLElement | null>): RailToggle {
  const hideRef = useRef<HTMLButtonElement>(null)
  const showRef = useRef<HTMLButtonElement>(null)
  const isHidden = prefs?.mailRailHidden ?? false
  const wasPressed = useRef(false)
  const set = (mailRailHidden: boolean) => {
    wasPressed.current = true
    update({ mailRailHidden })
  }
  useEffect(() => {
    if (!wasPressed.current) return
    wasPressed.current = false
    const next = isHidden ? (mail.current ?? showRef.current) : hideRef.current
    next?.focus({ preventScroll: true })
  }, [isHidden, mail])
  return { isHidden, hide: () => set(true), show: () => set(false), hideRef, showRef }
}
