import { useRef } from 'react'
import type { MailProvider } from '#shared/views/connection.ts'

/**
 * Signs in to a mailbox in the browser. Whoever has closed the browser's tab begins anew: that ends the sign-in before, which
 * then waits for this one.
 */
export function useMailboxSignIn(): (provider: MailProvider) => Promise<unknown> {
  const latest = useRef<Promise<unknown>>(undefined)
  return (provider) => {
    const connecting: Promise<unknown> = window.tolvane.connectMailbox(provider).catch((error: unknown) => {
      if (latest.current === connecting) throw error
      return latest.current
    })
    latest.current = connecting
    return connecting
  }
}
