import type { RemoteNotificationStatus } from '#shared/views/notifications.ts'

/** What the card's buttons do, for the one that says so while it does it. */
export type ChannelAction = 'test' | 'disconnect' | 'telegram-start' | 'telegram-finish' | 'webhook' | 'rule'

/** Gives the connection as it is then. */
export type ChannelChange = () => Promise<RemoteNotificationStatus>

export interface ChannelProps {
  /** Undefined until it has been read. */
  readonly status: RemoteNotificationStatus | undefined
  /** Also while it is paused, or fails. */
  readonly isConnected: boolean
  readonly running: ChannelAction | null
  readonly onChange: (action: ChannelAction, work: ChannelChange) => void
}
