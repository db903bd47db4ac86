import type { GraphClient } from './graph-client.ts'
import { isRefusal } from './graph-error.ts'
import type { GraphMessage, GraphPage } from './graph-records.ts'
import { wholeList } from './graph-requests.ts'

/** What changes while its pages are read then comes twice. In the other order it would push other mail off them. */
const LATEST_FIRST = {
  $top: '1000',
  $select: 'id,conversationId,parentFolderId,receivedDateTime,lastModifiedDateTime,isRead,isDraft',
  $orderby: 'lastModifiedDateTime desc',
}

/** All that changed anywhere in the mailbox before that second, by Graph's own clock, and of the second itself these. */
export interface KnownChanges {
  readonly until: string
  /** Graph counts whole seconds, so more can change in one that was looked at. */
  readonly marks: readonly string[]
}

export interface RecentChanges {
  readonly changed: readonly GraphMessage[]
  /** What is known with them. */
  readonly known: KnownChanges
}

/** What several readers know together. */
export function latestKnown(all: readonly KnownChanges[]): KnownChanges | undefined {
  const until = all
    .map((known) => known.until)
    .sort()
    .at(-1)
  if (until === undefined) return undefined
  const marks = all.filter((known) => known.until === until).flatMap((known) => known.marks)
  return { until, marks: [...new Set(marks)] }
}

/** For who reads all mail anyway: only what changes from now on is news. Undefined without mail, or without telling. */
export async function latestChange(client: GraphClient): Promise<KnownChanges | undefined> {
  const page = await ifAnswerable(client.get<GraphPage<GraphMessage>>(messagesPath(LATEST_FIRST)))
  return knownWith(page?.value ?? [])
}

/** The messages that were changed or moved since, wherever they lie now. Null when there are none. */
export async function changesSince(client: GraphClient, { until, marks }: KnownChanges): Promise<RecentChanges | null> {
  const query = { ...LATEST_FIRST, $filter: `lastModifiedDateTime ge ${until}` }
  const listed = (await ifAnswerable(wholeList<GraphMessage>(client, messagesPath(query)))) ?? []
  const past = new Set(marks)
  const changed = listed.filter((message) => !past.has(markOf(message)))
  const known = knownWith(listed)
  return known && changed.length > 0 ? { changed, known } : null
}

/** What is known once the message and all that changed before it have been read. */
export function knownUpTo(
  message: GraphMessage | undefined,
  latestFirst: readonly GraphMessage[],
): KnownChanges | undefined {
  return message && knownWith(latestFirst.slice(latestFirst.indexOf(message)))
}

/** All mail of the mailbox that came since then, the oldest first. */
export function receivedSince(client: GraphClient, since: Date): Promise<readonly GraphMessage[]> {
  const query = {
    $top: '1000',
    $select: 'id,conversationId,parentFolderId,isDraft',
    $filter: `receivedDateTime ge ${since.toISOString().replace(/\.\d+/, '')}`,
    $orderby: 'receivedDateTime',
  }
  return wholeList(client, messagesPath(query))
}

function knownWith(latestFirst: readonly GraphMessage[]): KnownChanges | undefined {
  const until = latestFirst[0]?.lastModifiedDateTime
  if (!until) return undefined
  const marks = latestFirst.filter(({ lastModifiedDateTime }) => lastModifiedDateTime === until).map(markOf)
  return { until, marks }
}

/** A read mark may leave the etag as it was. */
const markOf = ({ id, '@odata.etag': etag = id, isRead }: GraphMessage) => `${etag}${isRead ? ' read' : ''}`

const messagesPath = (query: Record<string, string>) => `/me/messages?${new URLSearchParams(query)}`

/** The folders' own feeds tell the most. A mailbox that can't be asked this way as well is still worth having. */
async function ifAnswerable<Answer>(request: Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await request
  } catch (error) {
    if (!isRefusal(error)) throw error
    console.warn('[graph] could not ask for what changed outside the watched folders:', error)
    return undefined
  }
}
