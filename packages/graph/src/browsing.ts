import { mapBounded } from '@tolvane/core/bounded.ts'
import type { BrowsePageRequest, BrowsePageResult, SyncContext } from '@tolvane/core/mail-source.ts'
import { CurrentMessages } from './current-messages.ts'
import type { GraphClient } from './graph-client.ts'
import { isRefusal } from './graph-error.ts'
import type { GraphMessage, GraphPage } from './graph-records.ts'
import { folderPath } from './graph-requests.ts'
import type { IsKept } from './kept-folders.ts'
import { MESSAGE_SELECT, type MessageReader, PREFER_HTML_BODY } from './message-reader.ts'

/** A larger one can take the service too long, since it comes with the text of each message. */
const MAX_PAGE = 50

/** One page of a folder, of the whole mailbox or of what a search finds. */
export async function browsePage(
  client: GraphClient,
  reader: MessageReader,
  isKept: IsKept,
  request: BrowsePageRequest,
  context: SyncContext,
): Promise<BrowsePageResult> {
  // A mailbox without an Archive folder has nothing that was archived.
  if (request.locationId === '@archive') return { messages: [], metadataComplete: true }
  const { page, isWhole } = await listedPage(client, request.cursor ?? browsePath(request))
  const listed = page?.value ?? []
  const belongs = isWholeMailbox(request)
    ? await mapBounded(listed, 3, ({ parentFolderId }) => isKept(parentFolderId ?? ''))
    : null
  const messages = listed.filter((_, index) => belongs?.[index] ?? true)
  const next = page?.['@odata.nextLink']
  const nextCursor = next === request.cursor ? undefined : next // it would lead to itself for ever
  const current = new CurrentMessages(client, reader, isKept, context)
  const inputs = await mapBounded(messages, 3, (message) =>
    isWhole ? reader.messageInput(message, context) : current.read(message.id),
  )
  return {
    messages: inputs.filter((input) => typeof input !== 'string'),
    unread: messages.map(({ id }) => id).filter((id) => reader.requests.givenUp.has(id)),
    nextCursor,
    metadataComplete: nextCursor === undefined,
  }
}

/** Outlook gives no page that has a damaged mail on it, but still lists the ids. Without that, the list would end there. */
async function listedPage(
  client: GraphClient,
  link: string,
): Promise<{ readonly page?: GraphPage<GraphMessage>; readonly isWhole: boolean }> {
  const headers = { ConsistencyLevel: 'eventual', Prefer: PREFER_HTML_BODY }
  try {
    return { page: await client.get(link, headers), isWhole: true }
  } catch (error) {
    if (!isRefusal(error)) throw error
    const ids = await client.getOnce<GraphPage<GraphMessage>>(selecting('id,parentFolderId', link), headers)
    const next = ids?.['@odata.nextLink']
    return { page: { ...ids, '@odata.nextLink': next && selecting(MESSAGE_SELECT, next) }, isWhole: false }
  }
}

function selecting(fields: string, link: string): string {
  const [path, query] = link.split('?')
  const wanted = new URLSearchParams(query)
  wanted.set('$select', fields)
  return `${path}?${wanted}`
}

/** That list has junk and deleted mail in it as well. */
const isWholeMailbox = ({ locationId = '@all' }: BrowsePageRequest) => locationId === '@all'

function browsePath(request: BrowsePageRequest): string {
  const { locationId = '', pageSize, search } = request
  const $top = String(Math.min(Math.max(pageSize, 1), MAX_PAGE))
  const query = new URLSearchParams({ $top, $select: MESSAGE_SELECT })
  const words = search?.trim()
  // Graph refuses an order for a search, and sorts what it finds by date anyway.
  if (words) query.set('$search', `"${words.replace(/["\\]/g, '\\$&')}"`)
  else query.set('$orderby', 'receivedDateTime desc')
  return `${isWholeMailbox(request) ? '/me' : folderPath(locationId)}/messages?${query}`
}
