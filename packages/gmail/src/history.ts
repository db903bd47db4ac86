import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import {
  ACCOUNT_SCOPE,
  type FolderSnapshot,
  type Removal,
  type SyncContext,
  type SyncPage,
  type SyncScope,
} from '@tolvane/core/mail-source.ts'
import type { GmailClient } from './gmail-client.ts'
import { GmailError } from './gmail-error.ts'
import type { GmailHistoryPage, GmailHistoryRecord, GmailMessage } from './gmail-records.ts'
import { FOLDERS } from './labels.ts'
import type { MessageReader } from './message-reader.ts'

export interface Feed {
  readonly client: GmailClient
  readonly reader: MessageReader
  /** The most messages of each label that a first sync reads. */
  readonly firstSyncLimit: number
  /** Told after each message of a first sync. */
  readonly onProgress?: (progress: { readonly fetched: number; readonly label: string }) => void
}

const FIRST_SYNC_PAGE = 100
const MAX_LIST_PAGE = 500

/** What changed in the mailbox since the cursor, or without one the newest mail of the watched labels. */
export async function* changes(
  feed: Feed,
  scopes: readonly SyncScope[],
  context: SyncContext,
): AsyncGenerator<SyncPage> {
  const scope = scopes.find((each) => each.scope === ACCOUNT_SCOPE) ?? scopes[0]
  if (!scope) return
  try {
    yield* scope.cursor ? incremental(feed, scope, scope.cursor, context) : firstSync(feed, scope, context, false)
  } catch (error) {
    throw isGrantGone(error) ? new NotSignedInError('google', error) : error
  }
}

async function* firstSync(
  feed: Feed,
  { label, folders }: SyncScope,
  context: SyncContext,
  wasFullResync: boolean,
): AsyncGenerator<SyncPage> {
  const page = { scope: ACCOUNT_SCOPE, label, removed: [], wasFullResync }
  // Read before the listing: what changes meanwhile comes again with the next pass, and nothing is missed.
  const cursor = (await feed.client.get<{ historyId?: string }>('/profile'))?.historyId
  const listed: FolderSnapshot[] = []
  for (const labelId of labelsFor(folders)) listed.push(await newestOf(feed, labelId))
  const end = { cursor, snapshot: wasFullResync ? listed : undefined }

  const ids = [...new Set(listed.flatMap((folder) => folder.ids))]
  for (let start = 0; start < ids.length; start += FIRST_SYNC_PAGE) {
    const messages = await feed.client.getMessages(ids.slice(start, start + FIRST_SYNC_PAGE), (done) =>
      feed.onProgress?.({ fetched: start + done, label }),
    )
    const isLast = start + FIRST_SYNC_PAGE >= ids.length
    yield { ...page, upserts: await feed.reader.messageInputs(messages, context), ...(isLast && end) }
  }
  if (ids.length === 0 && cursor) yield { ...page, upserts: [], ...end }
}

async function newestOf({ client, firstSyncLimit }: Feed, folderId: string): Promise<FolderSnapshot> {
  const ids: string[] = []
  let pageToken: string | undefined
  do {
    const page = await client.get<{ messages?: GmailMessage[]; nextPageToken?: string }>('/messages', {
      labelIds: folderId,
      maxResults: Math.min(MAX_LIST_PAGE, firstSyncLimit - ids.length),
      pageToken,
    })
    ids.push(...(page?.messages ?? []).map(({ id }) => id).slice(0, firstSyncLimit - ids.length))
    pageToken = page?.nextPageToken
  } while (pageToken && ids.length < firstSyncLimit)
  return { folderId, ids, capped: ids.length >= firstSyncLimit }
}

async function* incremental(
  feed: Feed,
  scope: SyncScope,
  cursor: string,
  context: SyncContext,
): AsyncGenerator<SyncPage> {
  const answers = await historySince(feed.client, cursor)
  if (!answers) return yield* firstSync(feed, scope, context, true)
  const latest = answers.findLast((answer) => answer.historyId)?.historyId ?? cursor
  for (const answer of answers) {
    const { changed, removals } = workOf(answer.history ?? [], labelsFor(scope.folders))
    const upserts = await feed.reader.messageInputs(await feed.client.getMessages(changed), context)
    const kept = new Set(upserts.map(({ id }) => id))
    yield {
      scope: ACCOUNT_SCOPE,
      label: scope.label,
      upserts,
      removed: removals.filter(({ id }) => !kept.has(id)), // it left one watched label and lies in the other
      cursor: answer === answers.at(-1) ? latest : undefined,
      wasFullResync: false,
    }
  }
}

/** Null when Gmail no longer remembers that far back, which it does for about a week. */
async function historySince(client: GmailClient, startHistoryId: string): Promise<GmailHistoryPage[] | null> {
  const answers: GmailHistoryPage[] = []
  try {
    do {
      const pageToken = answers.at(-1)?.nextPageToken
      answers.push((await client.get('/history', { startHistoryId, pageToken })) ?? {})
    } while (answers.at(-1)?.nextPageToken)
    return answers
  } catch (error) {
    if (error instanceof GmailError && error.status === 404) return null
    throw error
  }
}

/** The messages to read again, and those that left a watched label or the mailbox. */
function workOf(records: readonly GmailHistoryRecord[], watched: readonly string[]) {
  const changed = new Set<string>()
  const removals: Removal[] = []
  const telling = [...watched, 'UNREAD', 'TRASH']
  for (const { messagesAdded = [], messagesDeleted = [], labelsAdded = [], labelsRemoved = [] } of records) {
    for (const { message } of messagesAdded) changed.add(message.id)
    for (const { message, labelIds } of [...labelsAdded, ...labelsRemoved]) {
      if (labelIds.some((id) => telling.includes(id))) changed.add(message.id)
    }
    for (const { message, labelIds } of labelsRemoved) {
      for (const folderId of labelIds) if (watched.includes(folderId)) removals.push({ id: message.id, folderId })
    }
    // What the user sent keeps its label in the Trash, so nothing else tells that it was deleted.
    const trashed = labelsAdded.filter(({ labelIds }) => labelIds.includes('TRASH'))
    for (const { message } of [...messagesDeleted, ...trashed]) removals.push({ id: message.id })
  }
  return { changed: [...changed], removals }
}

/** Gmail's mailbox is synced by Inbox and Sent. Without either, by both. */
function labelsFor(folders: readonly string[] = []): string[] {
  const known = FOLDERS.map(({ id }) => id)
  const watched = folders.filter((id) => known.includes(id))
  return watched.length > 0 ? watched : known
}

/** Only a new sign-in helps. */
function isGrantGone(error: unknown): boolean {
  if (!(error instanceof GmailError) || error.isApiDisabled || error.isTransient) return false
  return error.status === 401 || error.status === 403
}
