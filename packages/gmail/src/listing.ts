import type { Clock } from '@tolvane/core/clock.ts'
import type { FolderSnapshot, SyncContext, SyncPage } from '@tolvane/core/mail-source.ts'
import type { Place } from './cursor.ts'
import type { GmailClient } from './gmail-client.ts'
import type { GmailMessage, GmailMessageList } from './gmail-records.ts'
import { isDiscarded, type MessageReader } from './message-reader.ts'

export interface Feed {
  readonly client: GmailClient
  readonly reader: MessageReader
  readonly clock: Clock
  /** The most messages of each label that a first sync reads. */
  readonly firstSyncLimit: number
  /** Told after each message of a first sync. */
  readonly onProgress?: (progress: { readonly fetched: number; readonly label: string }) => void
}

/** A page of the sync, and how far the mailbox was read with it. */
export type Page = Partial<SyncPage> & { readonly place: Place }

/** Few enough to be read in some seconds, since nobody sees them before. */
const FIRST_SYNC_PAGE = 50
const MAX_LIST_PAGE = 500
/** Twenty seconds of what Gmail allows, since new mail and the agents wait for the end of the pass. */
const RENEWED_IN_A_PASS = 100
const DAY_MS = 24 * 60 * 60 * 1000
/** As far back as agents judge, and for the cursor of an older version, which doesn't tell since when it knows nothing. */
const MONTH_MS = 30 * DAY_MS
/** The latest tell whether a conversation is settled. Of reports with the same subject there can be a hundred. */
const LATEST_OF_EACH = 10

/**
 * What the history can't tell, since the mailbox is new to us or Gmail has forgotten it: the newest mail of the watched
 * labels, and then, wherever it lies, what has come meanwhile and belongs to a known conversation.
 */
export class Listing {
  readonly #feed: Feed
  readonly #label: string
  readonly #watched: readonly string[]
  readonly #context: SyncContext

  constructor(feed: Feed, label: string, watched: readonly string[], context: SyncContext) {
    this.#feed = feed
    this.#label = label
    this.#watched = watched
    this.#context = context
  }

  next(place: Place): Promise<Page> {
    if (place.waiting.length > 0) return this.#listedMail(place)
    return place.toList === 'filed mail' ? this.#listFiled(place) : this.#listAll(place)
  }

  /** What was filed elsewhere since it was listed comes too. */
  async #listedMail(place: Place): Promise<Page> {
    const { onProgress } = this.#feed
    const ids = place.waiting.slice(0, FIRST_SYNC_PAGE)
    const onFetched = (done: number) => onProgress?.({ fetched: place.read + done, label: this.#label })
    const rest = { waiting: place.waiting.slice(FIRST_SYNC_PAGE), read: place.read + ids.length }
    return { ...(await this.#read(ids, onFetched)), place: { ...place, ...rest } }
  }

  /** For the end of a pass. Null when there is nothing left to renew. */
  async renewed(place: Place): Promise<Page | null> {
    const { toRenew = [] } = place
    if (toRenew.length === 0) return null
    const rest = toRenew.slice(RENEWED_IN_A_PASS)
    const news = await this.#read(toRenew.slice(0, RENEWED_IN_A_PASS))
    return { ...news, place: { ...place, toRenew: rest.length > 0 ? rest : undefined } }
  }

  async #read(
    ids: readonly string[],
    onFetched?: (done: number) => void,
  ): Promise<Pick<SyncPage, 'upserts' | 'unread'>> {
    const { client, reader } = this.#feed
    const messages = await client.getMessages(ids, reader.requests, onFetched)
    const kept = messages.filter((message) => !isDiscarded(message))
    const upserts = await reader.messageInputs(kept, this.#context)
    return { upserts, unread: ids.filter((id) => reader.requests.givenUp.has(id)) }
  }

  async #listAll(place: Place): Promise<Page> {
    const snapshot: FolderSnapshot[] = []
    for (const folderId of this.#watched) {
      snapshot.push({ folderId, ids: idsOf(await newestOf(this.#feed, { labelIds: folderId })) })
    }
    const { isMirrored = () => false } = this.#context
    const listed = [...new Set(snapshot.flatMap(({ ids }) => ids))]
    const waiting = [...listed, ...(await this.#filedAfterwards(snapshot))].filter((id) => !isMirrored(id))
    const toRenew = listed.filter(isMirrored)
    const wasFullResync = place.toList === 'all anew'
    return {
      place: { ...place, waiting, toRenew, toList: 'filed mail' },
      wasFullResync,
      snapshot: wasFullResync ? snapshot : undefined,
    }
  }

  /**
   * What filters have kept out of the Inbox though it follows on mail there, and may have settled it. Other mail that was
   * filed before we knew the mailbox is no news.
   */
  async #filedAfterwards(snapshot: readonly FolderSnapshot[]): Promise<string[]> {
    const inbox = new Set(snapshot.find(({ folderId }) => folderId === 'INBOX')?.ids)
    if (inbox.size === 0) return []
    const watched = new Set(snapshot.flatMap(({ ids }) => ids))
    const since = Math.floor((this.#feed.clock.now().getTime() - MONTH_MS) / 1000)
    const allOfMonth = { ...this.#feed, firstSyncLimit: Number.POSITIVE_INFINITY } // only the ids, 500 at a time
    const latestFirst = await newestOf(allOfMonth, { q: `after:${since} -in:drafts` })
    const filed = new Map<string, string[]>()
    for (const { id, threadId = id } of latestFirst.toReversed()) {
      const following = filed.get(threadId)
      if (!following && inbox.has(id)) filed.set(threadId, [])
      if (!watched.has(id)) following?.push(id)
    }
    return [...filed.values()].flatMap((ids) => ids.slice(-LATEST_OF_EACH))
  }

  /** What is missing of the mail outside the watched labels. By now all conversations that it can belong to are known. */
  async #listFiled(place: Place): Promise<Page> {
    const { isMirrored = () => true } = this.#context
    const isMissing = (message: GmailMessage) =>
      !isMirrored(message.id) && isOfKnownConversation(message, this.#context)
    const now = this.#feed.clock.now().getTime()
    const knownUntil = place.knownUntil ? Date.parse(place.knownUntil) : now - MONTH_MS
    // This machine's clock can be wrong by hours, and Gmail may hold a mail back for a while after it has dated it.
    const since = Math.floor((knownUntil - DAY_MS) / 1000)
    const missing = await newestOf(this.#feed, { q: `after:${since} -in:drafts` }, isMissing)
    return { place: { ...place, waiting: idsOf(missing), toList: undefined } }
  }
}

export function isOfKnownConversation({ threadId = '' }: GmailMessage, context: SyncContext): boolean {
  return context.isKnownConversation?.(threadId) === true
}

/** The newest messages that Gmail lists there, by their ids only. */
async function newestOf(
  { client, firstSyncLimit }: Feed,
  place: { readonly labelIds: string } | { readonly q: string },
  isWanted = (_: GmailMessage) => true,
): Promise<GmailMessage[]> {
  const messages: GmailMessage[] = []
  let pageToken: string | undefined
  do {
    const page = await client.get<GmailMessageList>('/messages', { ...place, maxResults: MAX_LIST_PAGE, pageToken })
    messages.push(...(page?.messages ?? []).filter(isWanted))
    pageToken = page?.nextPageToken
  } while (pageToken && messages.length < firstSyncLimit)
  return messages.slice(0, firstSyncLimit)
}

const idsOf = (messages: readonly GmailMessage[]) => messages.map(({ id }) => id)
