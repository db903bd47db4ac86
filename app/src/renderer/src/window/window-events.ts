import { useEffect, useEffectEvent } from 'react'

export const OPEN_SIGNATURE_EVENT = 'tolvane:open-signature'

/**
 * What components of one window tell each other, without any data: whoever hears of it reads anew.
 *
 * - `tolvane:refresh`: the status and the counts may have changed.
 * - `tolvane:agent-failure-change`: an agent has run, or a failure was retried or dismissed.
 * - `tolvane:open-signature`: the user wants to write a signature.
 */
export type WindowEvent = 'tolvane:refresh' | 'tolvane:agent-failure-change' | typeof OPEN_SIGNATURE_EVENT

/** All listeners have run when it returns. */
export function sendWindowEvent(name: WindowEvent): void {
  window.dispatchEvent(new Event(name))
}

export function useWindowEvent(name: WindowEvent, listener: () => void): void {
  const listen = useEffectEvent(listener)
  useEffect(() => {
    const hear = () => listen()
    window.addEventListener(name, hear)
    return () => window.removeEventListener(name, hear)
  }, [name])
}
