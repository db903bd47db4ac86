import type { MailboxQueryView } from '#shared/views/mailbox.ts'

/** What narrows the list. "all" and the empty route let everything through. */
export type InboxFilters = Required<Pick<MailboxQueryView, 'read' | 'attachments' | 'tracked' | 'route'>>

/** The filters that the Filter menu sets and pills name. */
export type MenuFilterKey = 'attachments' | 'tracked' | 'route'

type MenuFilters = Pick<InboxFilters, MenuFilterKey>

export interface FilterPill {
  readonly key: MenuFilterKey
  readonly label: string
}

/** In the order of the menu. */
export function activeFilterPills({ attachments, tracked, route }: MenuFilters): FilterPill[] {
  const pills: FilterPill[] = []
  if (attachments !== 'all') {
    pills.push({ key: 'attachments', label: attachments === 'with' ? 'With attachments' : 'Without attachments' })
  }
  if (tracked !== 'all') pills.push({ key: 'tracked', label: tracked === 'tracked' ? 'AI-tracked' : 'Not AI-tracked' })
  if (route !== '') pills.push({ key: 'route', label: route.slice(route.indexOf(':') + 1) })
  return pills
}

const CLEARED: MenuFilters = { attachments: 'all', tracked: 'all', route: '' }

export function clearedFilter(key: MenuFilterKey): Partial<InboxFilters> {
  return { [key]: CLEARED[key] }
}
