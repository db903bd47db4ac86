import { mapBounded } from '@tolvane/core/bounded.ts'
import type { BrowsePageRequest, BrowsePageResult, SyncContext } from '@tolvane/core/mail-source.ts'
import type { GmailClient } from './gmail-client.ts'
import type { GmailMessageList, GmailThread } from './gmail-records.ts'
import { isDiscarded, type MessageReader } from './message-reader.ts'

/** More conversations could not be read within a minute. */
const MAX_PAGE = 50

/**
 * One page of a label, of the whole mailbox or of what a search finds. A list costs next to nothing and a conversation
 * much, so only those are read that have something new in them: the sync keeps the others current.
 */
export async function browsePage(
  client: GmailClient,
  reader: MessageReader,
  request: BrowsePageRequest,
  context: SyncContext,
): Promise<BrowsePageResult> {
  const page = await client.get<GmailMessageList>('/messages', {
    maxResults: Math.min(Math.max(request.pageSize, 1), MAX_PAGE),
    pageToken: request.cursor,
    ...placeOf(request),
  })
  const listed = page?.messages ?? []
  const unknown = listed.filter(({ id }) => !context.isMirrored?.(id))
  const threadIds = [...new Set(unknown.map(({ id, threadId = id }) => threadId))]
  const threads = await mapBounded(threadIds, 4, (id) => {
    const thread = client.getIfThere<GmailThread>(`/threads/${encodeURIComponent(id)}`, { format: 'full' })
    return reader.requests.answer(id, thread)
  })
  const refused = new Set(threadIds.filter((_, index) => threads[index] === null))
  const messages = threads.flatMap((thread) => thread?.messages ?? []).filter((message) => !isDiscarded(message))
  const inputs = await reader.messageInputs(messages, context)
  return {
    messages: inputs,
    unread: [
      ...inputs.filter(({ id }) => reader.requests.givenUp.has(id)),
      ...unknown.filter(({ id, threadId = id }) => refused.has(threadId)),
    ].map(({ id }) => id),
    listed: listed.map(({ id }) => id),
    nextCursor: page?.nextPageToken,
    metadataComplete: page?.nextPageToken === undefined,
  }
}

const ARCHIVED = '-in:inbox -in:sent -in:drafts -in:spam -in:trash'

/** Names that begin with "@" are no labels of Gmail's. */
function placeOf({ locationId = '@all', search }: BrowsePageRequest): { labelIds?: string; q?: string } {
  const words = search?.trim()
  if (locationId === '@archive') return { q: words ? `(${words}) ${ARCHIVED}` : ARCHIVED }
  return { labelIds: locationId.startsWith('@') ? undefined : locationId, q: words || undefined }
}
