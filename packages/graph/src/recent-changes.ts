import type { GraphClient } from './graph-client.ts'
import { GraphError } from './graph-error.ts'
import type { GraphMessage, GraphPage } from './graph-records.ts'
import { wholeList } from './graph-requests.ts'

const SELECT = 'id,parentFolderId,lastModifiedDateTime'

/** When a message of the mailbox last changed, by Graph's own clock. Undefined when there is none, or no telling. */
export async function latestChange(client: GraphClient): Promise<string | undefined> {
  const query = { $top: '1', $select: SELECT, $orderby: 'lastModifiedDateTime desc' }
  const page = await ifAnswerable(client.get<GraphPage<GraphMessage>>(messagesPath(query)))
  return page?.value?.[0]?.lastModifiedDateTime ?? undefined
}

/** Every message that was changed or moved since, wherever it lies now, the latest last. */
export async function changesSince(client: GraphClient, time: string): Promise<GraphMessage[]> {
  const $filter = `lastModifiedDateTime gt ${time}`
  const query = { $top: '200', $select: SELECT, $filter, $orderby: 'lastModifiedDateTime' }
  return (await ifAnswerable(wholeList<GraphMessage>(client, messagesPath(query)))) ?? []
}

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
