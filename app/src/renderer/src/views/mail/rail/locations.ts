import type { MailLocationView } from '#shared/views/mailbox.ts'

/** The application's own drafts. The background process doesn't know this one. */
export const DRAFTS = '@drafts'
export const ALL_MAIL = '@all'
/** Mail in no location of the mailbox's own, for a mailbox without an archive. */
export const ARCHIVE = '@archive'

/** Locations that have a row of their own, or none. */
const SYSTEM_ROLES = ['inbox', 'drafts', 'sentitems', 'archive', 'deleteditems', 'junkemail', 'outbox'] as const

const DEEPEST = 8

/** What Gmail calls its own labels. It lets nobody call theirs so. */
const GMAIL_NAMES = new Map([
  ['INBOX', 'Inbox'],
  ['SENT', 'Sent'],
  ['UNREAD', 'Unread'],
  ['STARRED', 'Starred'],
  ['IMPORTANT', 'Important'],
  ['CHAT', 'Chat'],
  ['CATEGORY_PERSONAL', 'Personal'],
  ['CATEGORY_SOCIAL', 'Social'],
  ['CATEGORY_PROMOTIONS', 'Promotions'],
  ['CATEGORY_UPDATES', 'Updates'],
  ['CATEGORY_FORUMS', 'Forums'],
])

export type SystemRole = (typeof SYSTEM_ROLES)[number]

export function locationWithRole(
  locations: readonly MailLocationView[],
  role: SystemRole,
): MailLocationView | undefined {
  return locations.find((location) => locationRole(location) === role)
}

/** Those that the user has made, and what else the mailbox has, by the names that are shown. */
export function ownLocations(locations: readonly MailLocationView[]): MailLocationView[] {
  return locations
    .filter((location) => !SYSTEM_ROLES.some((role) => role === locationRole(location)))
    .sort((a, b) => locationName(a).localeCompare(locationName(b)))
}

export function locationRole({ systemRole }: MailLocationView): string | undefined {
  return systemRole?.toLowerCase()
}

/** How many locations it lies in. A mailbox that names them in a circle ends it too. */
export function locationDepth(location: MailLocationView, locations: readonly MailLocationView[]): number {
  const passed = new Set<string>()
  for (let at = location; passed.size < DEEPEST; ) {
    passed.add(at.id)
    const parent = locations.find(({ id }) => id === at.parentId)
    if (!parent || passed.has(parent.id)) return passed.size - 1
    at = parent
  }
  return DEEPEST
}

/**
 * What a move or an archiving takes conversations out of, which must be a place of the mailbox. In a mailbox of labels,
 * mail that is seen anywhere else can still leave the inbox. In one of folders, what the user has sent stays where it is.
 */
export function sourceLocation(
  locationId: string,
  locations: readonly MailLocationView[],
  model: 'folders' | 'labels' | undefined,
): string | undefined {
  if (locationId.startsWith('@')) return model === 'labels' ? locationWithRole(locations, 'inbox')?.id : undefined
  const staysThere = model === 'folders' && locationId === locationWithRole(locations, 'sentitems')?.id
  return staysThere ? undefined : locationId || undefined
}

export function locationTitle(locationId: string, locations: readonly MailLocationView[]): string {
  if (locationId === '') return 'Inbox' // where the screen is going
  if (locationId === DRAFTS) return 'Drafts'
  const location = locations.find(({ id }) => id === locationId)
  if (location) return locationName(location)
  return locationId === ARCHIVE ? 'Archive' : 'All mail'
}

export function locationName({ kind, displayName }: MailLocationView): string {
  return (kind === 'label' && GMAIL_NAMES.get(displayName)) || displayName
}
