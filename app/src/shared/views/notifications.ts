import type { IsoTime } from './values.ts'

export interface NotificationSettings {
  readonly toastUrgent: boolean
  /** 0 to 100: from here on a thread is urgent. */
  readonly urgentScore: number
  readonly eveningDigest: boolean
  readonly trayBadge: boolean
  readonly quietHours: boolean
  /** The first quiet hour, 0 to 23. */
  readonly quietFrom: number
  /** The first hour after the quiet ones. */
  readonly quietTo: number
  readonly safetyOverridesQuiet: boolean
  readonly remoteAlerts: boolean
  readonly remoteDigest: boolean
  readonly remotePrivacy: RemoteNotificationPrivacy
}

/** How much of a thread an alert may carry out of this machine. */
export type RemoteNotificationPrivacy = 'generic' | 'sender_subject' | 'full_context'

export type RemoteNotificationKind = 'telegram' | 'discord' | 'slack'

export interface RemoteNotificationStatus {
  readonly state: 'disconnected' | 'pairing' | 'connected' | 'paused' | 'error'
  readonly kind?: RemoteNotificationKind
  readonly destinationLabel?: string
  readonly botUsername?: string
  /** While a chat is being paired: the letters that the user sends to the bot behind "/start". */
  readonly pairingCode?: string
  readonly pairingExpiresAt?: IsoTime
  readonly lastSuccessfulDelivery?: IsoTime
  readonly queuedCount: number
  readonly error?: string
  readonly requiresAction: boolean
}

export interface NotificationRuleItem {
  readonly id: string
  readonly text: string
  readonly createdAt: IsoTime
}
