/*
 * Turns the state of a remote alert connection into the name, sentence and colour that stand for
 * it on screen. Nothing here is stored or fetched. Both switches take a status that has not been
 * read yet as a case of its own.
 */
import { color } from '@tolvane/ui/color.ts'
import type { RemoteNotificationKind, RemoteNotificationStatus } from '#shared/views/notifications.ts'

const NAMES: Readonly<Record<RemoteNotificationKind, string>> = {
  telegram: 'Telegram',
  discord: 'Discord',
  slack: 'Slack',
}

export function providerName(kind: RemoteNotificationKind): string {
  return NAMES[kind]
}

/** How the connection stands, in a line. */
export function statusLine(status: RemoteNotificationStatus | undefined): string {
  // The fallback keeps the lookup valid while there is no status or no kind. The cases for unread
  // and disconnected leave the name out, so it does not show there, but an error without a kind
  // would read "Telegram needs attention".
  const name = providerName(status?.kind ?? 'telegram')
  switch (status?.state) {
    case undefined:
      return 'Checking connection…'
    case 'disconnected':
      return 'No remote alert service connected'
    case 'pairing':
      return 'Telegram is waiting for a new private /start'
    case 'connected':
      return `${name} connected`
    case 'paused':
      return `${name} connected · alerts paused`
    case 'error':
      return `${name} needs attention`
  }
}

/** The colour for how it stands. Nobody has to connect a service, so without one nothing is amiss. */
export function statusColor(status: RemoteNotificationStatus | undefined): string {
  switch (status?.state) {
    case undefined:
    case 'disconnected':
      return color.borderStrong
    case 'pairing':
    case 'paused':
      return color.waiting
    case 'connected':
      return color.ok
    case 'error':
      return color.danger
  }
}
