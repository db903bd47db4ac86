import { mapBounded } from '@tolvane/core/bounded.ts'
import type { SyncContext, SyncPage, SyncScope } from '@tolvane/core/mail-source.ts'
import type { Feed } from './changes.ts'
import { CurrentMessages } from './current-messages.ts'
import type { GraphMessage } from './graph-records.ts'
import { receivedSince } from './recent-changes.ts'

const PAGE_SIZE = 50
/** As far back as agents judge. */
const MONTH_MS = 30 * 24 * 60 * 60 * 1000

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
  const watched = new Set(scopes.map(({ scope }) => scope))
  const recent = await receivedSince(client, new Date(Date.parse(until) - MONTH_MS))
  const isKept = keptFolders.look()
  const ids: string[] = []
  for (const { id, parentFolderId } of filedAfterwards(recent, watched, sentFolderId)) {
    if (!isMirrored(id) && (await isKept(parentFolderId ?? ''))) ids.push(id)
  }
  const current = new CurrentMessages(client, reader, isKept, context)
  const [{ scope, label }] = scopes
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

/** Those that lie in no watched folder, but whose conversation had mail from others there before. */
function filedAfterwards(
  oldestFirst: readonly GraphMessage[],
  watched: ReadonlySet<string>,
  sentFolderId: string | undefined,
): GraphMessage[] {
  const begun = new Set<string>()
  return oldestFirst.filter(({ conversationId, parentFolderId, isDraft }) => {
    const isWatched = watched.has(parentFolderId ?? '')
    if (isWatched && parentFolderId !== sentFolderId) begun.add(conversationId ?? '')
    return !isWatched && !isDraft && begun.has(conversationId ?? '')
  })
}
