import type { MailboxCapabilitiesView } from '#shared/views/mailbox.ts'
import { useLoaded } from '../hooks/use-loaded.ts'
import { usePolling } from '../hooks/use-polling.ts'

const PREPARING_MS = 2000

export interface SendCapability {
  /** Why nothing can be sent now, or ''. */
  readonly unavailable: string
  /** The mailbox could not be asked. */
  readonly hasFailed: boolean
  readonly checkAgain: () => void
}

/** Whether the mailbox takes mail to send. */
export function useSendCapability(): SendCapability {
  const { value, message, reload } = useLoaded('capabilities', () => window.tolvane.mailboxCapabilities())
  const hasFailed = message !== ''
  usePolling(value?.writePreparation ? PREPARING_MS : null, reload)
  return { unavailable: sendUnavailable(value, hasFailed), hasFailed, checkAgain: reload }
}

export function sendUnavailable(capabilities: MailboxCapabilitiesView | undefined, hasFailed: boolean): string {
  if (hasFailed) return 'Could not confirm mailbox Send capability.'
  if (!capabilities) return 'Checking mailbox Send capability…'
  const { writePreparation, send } = capabilities
  if (writePreparation) {
    const remaining = writePreparation.remainingConversations.toLocaleString()
    return `Preparing provider identities for ${remaining} conversations. This draft stays local and editable.`
  }
  switch (send) {
    case 'available':
      return ''
    case 'consent-required':
      return 'Reconnect this mailbox to grant Send access.'
    case 'unsupported':
      return 'Sending is not supported by this mailbox.'
  }
}
