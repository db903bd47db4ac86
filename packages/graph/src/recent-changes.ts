import type { GraphClient } from './graph-client.ts'
import { GraphError } from './graph-error.ts'
import type { GraphMessage, GraphPage } from './graph-records.ts'
import { wholeList } from './graph-requests.ts'

const SELECT = 'id,parentFolderId,lastModifiedDateTime'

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

/** Nothing needs to be known that is older than the mailbox's latest change. Undefined when there is none, or no telling. */
export async function latestChange(client: GraphClient): Promise<KnownChanges | undefined> {
  const query = { $top: '1', $select: SELECT, $orderby: 'lastModifiedDateTime desc' }
  const page = await ifAnswerable(client.get<GraphPage<GraphMessage>>(messagesPath(query)))
  const until = page?.value?.[0]?.lastModifiedDateTime
  return until ? { until, marks: [] } : undefined
}

/** The messages that were changed or moved since, wherever they lie now. Null when there are none. */
export async function changesSince(client: GraphClient, { until, marks }: KnownChanges): Promise<RecentChanges | null> {
  const $filter = `lastModifiedDateTime ge ${until}`
  // The latest first: what changes while the pages are read then comes twice, where it would else push others out.
  const query = { $top: '1000', $select: SELECT, $filter, $orderby: 'lastModifiedDateTime desc' }
  const listed = (await ifAnswerable(wholeList<GraphMessage>(client, messagesPath(query)))) ?? []
  const past = new Set(marks)
  const changed = listed.filter((message) => !past.has(markOf(message)))
  const latest = listed[0]?.lastModifiedDateTime
  if (changed.length === 0 || !latest) return null
  const ofLatest = listed.filter(({ lastModifiedDateTime }) => lastModifiedDateTime === latest)
  return { changed, known: { until: latest, marks: ofLatest.map(markOf) } }
}

const markOf = (message: GraphMessage) => message['@odata.etag'] ?? message.id

const messagesPath = (query: Record<string, string>) => `/me/messages?${new URLSearchParams(query)}`

/** The folders' own feeds tell the most. A mailbox that can't be asked this way as well is still worth having. */
async function ifAnswerable<Answer>(request: Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await request
  } catch (error) {
    if (!(error instanceof GraphError) || error.status !== 400) throw error
    console.warn('[graph] could not ask for what changed outside the watched folders:', error)
    return undefined
  }
}
