import type { FolderInfo, ProviderLocation } from '@tolvane/core/mail-source.ts'
import type { GmailClient } from './gmail-client.ts'
import type { GmailLabel } from './gmail-records.ts'

/** The labels that a mailbox is synced by, as folders. */
export const FOLDERS: readonly FolderInfo[] = [
  { id: 'INBOX', displayName: 'Inbox', wellKnown: 'inbox', watched: true },
  { id: 'SENT', displayName: 'Sent', wellKnown: 'sentitems', watched: true },
]

const SYSTEM_ROLES = new Map([
  ['INBOX', 'inbox'],
  ['SENT', 'sentitems'],
  ['DRAFT', 'drafts'],
  ['SPAM', 'junkemail'],
  ['TRASH', 'deleteditems'],
])

/** What lies there has no place in the mirror. It may keep its other labels. */
export const DISCARDED = ['TRASH', 'SPAM']

/** Marks on mail, and labels that Gmail puts on it by itself. */
const GMAIL_PROTECTED_DESTINATIONS = [
  'STARRED',
  'IMPORTANT',
  'SENT',
  'DRAFT',
  'SPAM',
  'TRASH',
  'CATEGORY_FORUMS',
  'CATEGORY_UPDATES',
  'CATEGORY_PERSONAL',
  'CATEGORY_PROMOTIONS',
  'CATEGORY_SOCIAL',
]

export const UNREAD = 'UNREAD'

/** What is unread lies where it lies, and CHAT is on old conversations of Google's messenger: nobody can set it. */
const NO_PLACES = [UNREAD, 'CHAT']

export async function listLocations(client: GmailClient): Promise<ProviderLocation[]> {
  const labels = (await client.get<{ labels?: GmailLabel[] }>('/labels'))?.labels ?? []
  const idsByName = new Map(labels.map((label) => [label.name, label.id]))
  return labels.filter(({ id }) => !NO_PLACES.includes(id)).map((label) => toProviderLocation(label, idsByName))
}

/** The places of a message with these labels. */
export function locationsOf(labelIds: readonly string[]): string[] {
  return labelIds.filter((id) => !NO_PLACES.includes(id))
}

/** Makes a label that stands under no other. */
export async function createLocation(client: GmailClient, displayName: string): Promise<ProviderLocation> {
  const name = displayName.trim()
  if (name === '' || /[/\r\n]/.test(name)) throw new Error('Create a top-level label with a simple name.')
  const label = await client.post<GmailLabel>('/labels', {
    name,
    labelListVisibility: 'labelShow',
    messageListVisibility: 'show',
  })
  if (!label) throw new Error('Gmail did not answer with the new label.')
  return toProviderLocation(label)
}

/** Gmail's tree is in the names: "Customers/North" stands under "Customers", if there is such a label. */
function toProviderLocation({ id, name, type }: GmailLabel, idsByName?: ReadonlyMap<string, string>): ProviderLocation {
  const parentName = type === 'user' ? name.slice(0, Math.max(0, name.lastIndexOf('/'))) : ''
  return {
    remoteId: id,
    displayName: name,
    kind: 'label',
    parentRemoteId: idsByName?.get(parentName),
    systemRole: SYSTEM_ROLES.get(id),
    watched: FOLDERS.some((folder) => folder.id === id),
    canMoveTo: !GMAIL_PROTECTED_DESTINATIONS.includes(id),
  }
}
