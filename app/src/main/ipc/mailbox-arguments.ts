import type { LocalConversationAction } from '@tolvane/core/mail-source.ts'
import type { MailboxQuery, MailSort } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { MailMutationTargetView } from '#shared/views/mailbox.ts'
import { asChoice, asFields, asId, asText, refuse } from './arguments.ts'
import { asOffset } from './bounds.ts'

/** Providers refuse a longer search, with words of their own. */
const LONGEST_SEARCH = 1000

/** What a window leaves out, or sends in the wrong shape, restricts nothing. */
export function asMailboxQuery(value: unknown): MailboxQuery {
  const { locationId, search, read, attachments, tracked, route, sort, offset, limit } = asFields(value)
  return {
    locationId: asText(locationId),
    search: asText(search)?.slice(0, LONGEST_SEARCH),
    read: asChoice(read, ['read', 'unread']),
    attachments: asChoice(attachments, ['with', 'without']),
    tracked: asChoice(tracked, ['tracked', 'untracked']),
    route: asText(route),
    sort: asText(sort) as MailSort | undefined, // the store sorts by date for a name it doesn't know
    offset: asOffset(offset),
    limit: asNumber(limit),
  }
}

export function asMutationTarget(value: unknown): MailMutationTargetView {
  const { kind, conversationIds, newestShown, query, confirmedCount, listedAt } = asFields(value)
  if (kind === 'conversations') {
    return { kind, conversationIds: asTexts(conversationIds), newestShown: asTextsByName(newestShown) }
  }
  if (kind === 'query') {
    const count = asNumber(confirmedCount) ?? 0
    return { kind, query: asMailboxQuery(query), confirmedCount: count, listedAt: asText(listedAt) }
  }
  return refuse('Choose the conversations to change.')
}

export function asConversationAction(value: unknown): LocalConversationAction {
  const { kind, read, sourceLocationId, destinationLocationId, add, remove } = asFields(value)
  if (kind === 'set-read' && typeof read === 'boolean') return { kind, read }
  if (kind === 'archive') return { kind, sourceLocationId: asId(sourceLocationId) }
  if (kind === 'move') {
    return { kind, sourceLocationId: asId(sourceLocationId), destinationLocationId: asId(destinationLocationId) }
  }
  if (kind === 'set-labels') return { kind, add: asTexts(add), remove: asTexts(remove) }
  return refuse('TolvaneMail does not know that mailbox change.')
}

function asTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((each) => typeof each === 'string') : []
}

function asTextsByName(value: unknown): Record<string, string> {
  const texts = Object.entries(asFields(value)).filter(
    (field): field is [string, string] => typeof field[1] === 'string',
  )
  return Object.fromEntries(texts)
}

function asNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}
