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

/** How many locations it lies in, as far as that is shown. */
export function locationDepth(location: MailLocationView, locations: readonly MailLocationView[]): number {
  return Math.min(withParents(location, locations).length - 1, DEEPEST)
}

/** Its name after those of the locations that it lies in. Gmail's labels have these in their own names. */
export function locationPath(location: MailLocationView, locations: readonly MailLocationView[]): string {
  const path = location.kind === 'label' ? [location] : withParents(location, locations)
  return path.map(locationName).join(' / ')
}

/** From the outermost down to the location itself. A mailbox that names them in a circle ends it too. */
function withParents(location: MailLocationView, locations: readonly MailLocationView[]): MailLocationView[] {
  const path = [location]
  for (;;) {
    const parent = locations.find(({ id }) => id === path[0].parentId)
    if (!parent || path.includes(parent)) return path
    path.unshift(parent)
  }
}

/**
 * What a move or an archiving takes conversations out of, which must be a place of the mailbox. Among all mail that is the
 * inbox, and in a mailbox of labels wherever else it is seen. In one of folders, what the user has sent stays where it is.
 */
export function sourceLocation(
  locationId: string,
  locations: readonly MailLocationView[],
  model: 'folders' | 'labels' | undefined,
): string | undefined {
  if (locationId.startsWith('@')) {
    const mayBeInInbox = model === 'labels' || (model === 'folders' && locationId === ALL_MAIL)
    return mayBeInInbox ? locationWithRole(locations, 'inbox')?.id : undefined
  }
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
