import type { RemoteNotificationKind } from '@tolvane/core/repos/settings/remote-notifications.ts'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import { isRecord, parseStored } from '@tolvane/core/stored-json.ts'

interface CredentialBase {
  readonly version: 1
  /** Another one with each connection: the alerts of a channel that was replaced are not for the new one. */
  readonly channelId: string
  /** What the user calls the place where the alerts arrive. */
  readonly destinationLabel: string
  readonly connectedAt: string
}

export interface TelegramCredential extends CredentialBase {
  readonly kind: 'telegram'
  readonly token: string
  readonly chatId: string
  readonly botUsername: string
}

export interface WebhookCredential extends CredentialBase {
  readonly kind: 'discord' | 'slack'
  /** Whoever knows it can write to the channel. */
  readonly webhookUrl: string
}

/** The one channel that takes the user's alerts. It stands in its sealed file and nowhere else. */
export type RemoteCredential = TelegramCredential | WebhookCredential

export const SERVICE_NAMES: Readonly<Record<RemoteNotificationKind, string>> = {
  telegram: 'Telegram',
  discord: 'Discord',
  slack: 'Slack',
}

const MAX_LABEL = 80

/** Null: no channel is connected, or what is stored is none that this version knows. */
export async function readCredential(store: SecretStore): Promise<RemoteCredential | null> {
  const stored = parseStored((await store.read()) ?? '')
  if (!isRecord(stored) || stored.version !== 1) return null
  const own = OWN_FIELDS.get(stored.kind)
  const isWhole = own && [...COMMON_FIELDS, ...own].every((name) => typeof stored[name] === 'string')
  return isWhole ? (stored as unknown as RemoteCredential) : null // all its fields were just looked at
}

const COMMON_FIELDS = ['channelId', 'destinationLabel', 'connectedAt']
const OWN_FIELDS = new Map<unknown, readonly string[]>([
  ['telegram', ['token', 'chatId', 'botUsername']],
  ['discord', ['webhookUrl']],
  ['slack', ['webhookUrl']],
])

export function cleanLabel(label: string): string {
  const cleaned = label.trim().replace(/\s+/g, ' ')
  if (cleaned.length > MAX_LABEL) throw new Error(`Destination labels are limited to ${MAX_LABEL} characters.`)
  return cleaned || 'Notification channel'
}
