import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import {
  ACCOUNT_SCOPE,
  type FolderSnapshot,
  type SyncContext,
  type SyncPage,
  type SyncScope,
} from '@tolvane/core/mail-source.ts'
import { type Place, readPlace, writtenPlace } from './cursor.ts'
import type { GmailClient } from './gmail-client.ts'
import { GmailError } from './gmail-error.ts'
import type { GmailHistoryPage, GmailHistoryRecord, GmailMessage } from './gmail-records.ts'
import { FOLDERS } from './labels.ts'
import { folderOf, isDiscarded, isDraft, type MessageReader } from './message-reader.ts'

export interface Feed {
  readonly client: GmailClient
  readonly reader: MessageReader
  /** The most messages of each label that a first sync reads. */
  readonly firstSyncLimit: number
  /** Told after each message of a first sync. */
  readonly onProgress?: (progress: { readonly fetched: number; readonly label: string }) => void
}

/** Few enough to be read in some seconds, since nobody sees them before. */
const FIRST_SYNC_PAGE = 50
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
    yield* new Pass(feed, scope, context).pages()
  } catch (error) {
    const isTooNarrow = error instanceof GmailError && error.isInsufficientScope
    throw isTooNarrow ? new NotSignedInError('google', error) : error
  }
}

class Pass {
  readonly #feed: Feed
  readonly #scope: SyncScope
  readonly #context: SyncContext
  readonly #watched: readonly string[]

  constructor(feed: Feed, scope: SyncScope, context: SyncContext) {
    this.#feed = feed
    this.#scope = scope
    this.#context = context
    this.#watched = labelsFor(scope.folders)
  }

  /** To read a whole listing takes many minutes. What happens meanwhile comes in between its pages. */
  async *pages(): AsyncGenerator<SyncPage> {
    let place = readPlace(this.#scope.cursor)
    do {
      const current: Place | null = place && (yield* this.#news(place))
      place = yield* this.#olderMail(current ?? (yield* this.#newListing(place !== null)))
    } while (place.waiting.length > 0)
  }

  /** Gives null when Gmail no longer remembers that far back, which it does for a week or for mere hours. */
  async *#news(place: Place): AsyncGenerator<SyncPage, Place | null> {
    let { historyId } = place
    let answer: GmailHistoryPage | undefined
    do {
      // Asked from the last entry on, so that each page can be stored for good. Only from an empty one its token leads on.
      const pageToken = answer?.history ? undefined : answer?.nextPageToken
      answer = await this.#feed.client.getIfThere('/history', { startHistoryId: historyId, pageToken })
      if (!answer) return null
      const { history = [], nextPageToken } = answer
      historyId = history.at(-1)?.id ?? (nextPageToken ? historyId : (answer.historyId ?? historyId))
      yield this.#page({ ...(await this.#changesOf(history)), place: { ...place, historyId } })
    } while (answer.nextPageToken)
    return { ...place, historyId }
  }

  async #changesOf(records: readonly GmailHistoryRecord[]): Promise<Pick<SyncPage, 'upserts' | 'removed' | 'unread'>> {
    const { client, reader } = this.#feed
    const { isMirrored = () => true } = this.#context
    const { touched, deleted } = touchedMail(records, this.#watched, isMirrored)
    const messages = await client.getMessages(touched, reader)
    const discarded = messages.filter(isDiscarded).map(({ id }) => id)
    const wanted = messages.filter(
      (message) => folderOf(message) || isMirrored(message.id) || this.#isOfKnownConversation(message),
    )
    return {
      upserts: await this.#inputs(wanted),
      removed: [...deleted, ...discarded].map((id) => ({ id })),
      unread: touched.filter((id) => reader.requests.givenUp.has(id)),
    }
  }

  /** Such as an answer that a filter has kept out of the Inbox. */
  #isOfKnownConversation(message: GmailMessage): boolean {
    return !isDraft(message) && this.#context.isKnownConversation?.(message.threadId ?? '') === true
  }

  /** Read before any mail: what changes meanwhile comes with the news, and nothing is missed. */
  async *#newListing(wasFullResync: boolean): AsyncGenerator<SyncPage, Place> {
    const { client, firstSyncLimit } = this.#feed
    const profile = await client.get<{ historyId?: string }>('/profile')
    if (!profile?.historyId) throw new Error('Gmail did not say how far the mailbox is.')
    const snapshot: FolderSnapshot[] = []
    for (const labelId of this.#watched) snapshot.push(await newestOf(client, labelId, firstSyncLimit))
    const waiting = [...new Set(snapshot.flatMap(({ ids }) => ids))]
    const place = { historyId: profile.historyId, waiting, read: 0 }
    yield this.#page({ place, wasFullResync, snapshot: wasFullResync ? snapshot : undefined })
    return place
  }

  /** The next page of the listing, if it has one. What was filed elsewhere meanwhile comes too. */
  async *#olderMail(place: Place): AsyncGenerator<SyncPage, Place> {
    if (place.waiting.length === 0) return place
    const { client, reader, onProgress } = this.#feed
    const ids = place.waiting.slice(0, FIRST_SYNC_PAGE)
    const onFetched = (done: number) => onProgress?.({ fetched: place.read + done, label: this.#scope.label })
    const messages = await client.getMessages(ids, { requests: reader.requests, onFetched })
    const upserts = await this.#inputs(messages)
    const unread = ids.filter((id) => reader.requests.givenUp.has(id))
    const rest = { ...place, waiting: place.waiting.slice(FIRST_SYNC_PAGE), read: place.read + ids.length }
    yield this.#page({ upserts, unread, place: rest })
    return rest
  }

  #inputs(messages: readonly GmailMessage[]) {
    const kept = messages.filter((message) => !isDiscarded(message))
    return this.#feed.reader.messageInputs(kept, this.#context)
  }

  #page({ place, ...news }: Partial<SyncPage> & { readonly place: Place }): SyncPage {
    const { label } = this.#scope
    const empty = { upserts: [], removed: [], wasFullResync: false }
    return { scope: ACCOUNT_SCOPE, label, ...empty, ...news, cursor: writtenPlace(place) }
  }
}

/** The messages to read again, and those that are gone for good. */
function touchedMail(
  records: readonly GmailHistoryRecord[],
  watched: readonly string[],
  isMirrored: (id: string) => boolean,
) {
  const touched = new Set<string>()
  const deleted: string[] = []
  for (const { messagesAdded = [], messagesDeleted = [], labelsAdded = [], labelsRemoved = [] } of records) {
    for (const { message } of messagesAdded) touched.add(message.id)
    for (const { message, labelIds } of [...labelsAdded, ...labelsRemoved]) {
      if (labelIds.some((id) => watched.includes(id)) || isMirrored(message.id)) touched.add(message.id)
    }
    for (const { message } of messagesDeleted) deleted.push(message.id)
  }
  return { touched: [...touched], deleted }
}

async function newestOf(client: GmailClient, folderId: string, limit: number): Promise<FolderSnapshot> {
  const ids: string[] = []
  let pageToken: string | undefined
  do {
    const page = await client.get<{ messages?: GmailMessage[]; nextPageToken?: string }>('/messages', {
      labelIds: folderId,
      maxResults: Math.min(MAX_LIST_PAGE, limit - ids.length),
      pageToken,
    })
    ids.push(...(page?.messages ?? []).map(({ id }) => id).slice(0, limit - ids.length))
    pageToken = page?.nextPageToken
  } while (pageToken && ids.length < limit)
  return { folderId, ids }
}

/** Gmail's mailbox is synced by Inbox and Sent. Without either, by both. */
function labelsFor(folders: readonly string[] = []): string[] {
  const known = FOLDERS.map(({ id }) => id)
  const watched = folders.filter((id) => known.includes(id))
  return watched.length > 0 ? watched : known
}
