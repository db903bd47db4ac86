import type { ConversationView } from '#shared/views/mailbox.ts'

/** A row has at most one of each kind. */
export interface RowTag {
  readonly kind: 'status' | 'branch' | 'vendor' | 'draft'
  readonly label: string
}

/** What is not ordinary about a conversation. The list's own route is named above the list already. */
export function rowTags(
  { status, branch, vendor, draftState }: Pick<ConversationView, 'status' | 'branch' | 'vendor' | 'draftState'>,
  route = '',
): RowTag[] {
  const isRoute = (kind: string, name: string) => `${kind}:${name}`.toLowerCase() === route.toLowerCase()
  const tags: RowTag[] = []
  if (status !== 'active') tags.push({ kind: 'status', label: status.replaceAll('_', ' ') })
  if (branch && !isRoute('branch', branch)) tags.push({ kind: 'branch', label: branch })
  if (vendor && !isRoute('vendor', vendor)) tags.push({ kind: 'vendor', label: vendor })
  if (draftState) tags.push({ kind: 'draft', label: `Draft ${draftState}` })
  return tags
}
