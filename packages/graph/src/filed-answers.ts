import { mapBounded } from '@tolvane/core/bounded.ts'
import type { SyncContext, SyncPage, SyncScope } from '@tolvane/core/mail-source.ts'
import type { Feed } from './changes.ts'
import { CurrentMessages } from './current-messages.ts'
import type { GraphMessage } from './graph-records.ts'
import { receivedSince } from './recent-changes.ts'

const PAGE_SIZE = 50
/** As far back as agents judge. */
const MONTH_MS = 30 * 24 * 60 * 60 * 1000
/** The latest tell whether a conversation is settled. Of reports with the same subject there can be hundreds. */
const LATEST_OF_EACH = 10

/**
 * For a mailbox that is new to us: what rules have kept out of the watched folders though it follows on mail there. Without it
 * agents ask for what is long settled. Other mail that was filed before is no news. `until` is Outlook's own time.
 */
export async function* filedAnswers(
  { client, reader, keptFolders }: Feed,
  scopes: readonly SyncScope[],
  context: SyncContext,
  until: string,
): AsyncGenerator<SyncPage> {
  const { isMirrored = () => false, sentFolderId } = context
  const [{ scope, label }] = scopes
  const isKept = keptFolders.look()
  const recent = await receivedSince(client, new Date(Date.parse(until) - MONTH_MS))
  const following = filedAfterwards(recent, new Set(scopes.map((each) => each.scope)), sentFolderId)
  const ids: string[] = []
  for (const mails of following) {
    const kept: string[] = []
    for (const { id, parentFolderId } of mails) {
      await isKept(scope) // ends it all while Outlook tells of no folder, or each mail would wait for that anew
      // What lies in a single folder that it won't tell of is asked for again later.
      if ((await reader.requests.answer(id, isKept(parentFolderId ?? ''))) !== false) kept.push(id)
    }
    ids.push(...kept.slice(-LATEST_OF_EACH).filter((id) => !isMirrored(id)))
  }
  const current = new CurrentMessages(client, reader, isKept, context)
  for (let start = 0; start < ids.length; start += PAGE_SIZE) {
    const page = ids.slice(start, start + PAGE_SIZE)
    const messages = await mapBounded(page, 3, (id) => current.read(id))
    yield {
      scope,
      label,
      upserts: messages.filter((message) => typeof message !== 'string'),
      removed: [],
      unread: page.filter((id) => reader.requests.givenUp.has(id)),
      wasFullResync: false,
    }
  }
}

/** By conversation, what lies in no watched folder, though there had been mail from others before. */
function filedAfterwards(
  oldestFirst: readonly GraphMessage[],
  watched: ReadonlySet<string>,
  sentFolderId: string | undefined,
): Iterable<GraphMessage[]> {
  const filed = new Map<string, GraphMessage[]>()
  for (const message of oldestFirst) {
    const { id, conversationId, parentFolderId, isDraft } = message
    const conversation = conversationId || id
    const following = filed.get(conversation)
    const isWatched = watched.has(parentFolderId ?? '')
    if (isWatched && !following && parentFolderId !== sentFolderId) filed.set(conversation, [])
    if (!isWatched && !isDraft) following?.push(message)
  }
  return filed.values()
}
