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
const DAY_MS = 24 * 60 * 60 * 1000
/** For the cursor of an older version, which doesn't tell. */
const LONGEST_ABSENCE_MS = 30 * DAY_MS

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
    const { client, reader, onProgress } = this.#feed
    const ids = place.waiting.slice(0, FIRST_SYNC_PAGE)
    const onFetched = (done: number) => onProgress?.({ fetched: place.read + done, label: this.#label })
    const messages = await client.getMessages(ids, reader.requests, onFetched)
    const kept = messages.filter((message) => !isDiscarded(message))
    const upserts = await reader.messageInputs(kept, this.#context)
    const unread = ids.filter((id) => reader.requests.givenUp.has(id))
    const rest = { waiting: place.waiting.slice(FIRST_SYNC_PAGE), read: place.read + ids.length }
    return { upserts, unread, place: { ...place, ...rest } }
  }

  async #listAll(place: Place): Promise<Page> {
    const snapshot: FolderSnapshot[] = []
    for (const folderId of this.#watched) {
      snapshot.push({ folderId, ids: await newestOf(this.#feed, { labelIds: folderId }) })
    }
    const { isMirrored = () => true } = this.#context
    const listed = snapshot.flatMap(({ ids }) => ids)
    const missing = listed.filter((id) => !isMirrored(id))
    const waiting = [...new Set([...missing, ...listed])] // the others may only have changed
    const wasFullResync = place.toList === 'all anew'
    return {
      place: { ...place, waiting, toList: 'filed mail' },
      wasFullResync,
      snapshot: wasFullResync ? snapshot : undefined,
    }
  }

  /** What is missing of the mail outside the watched labels. By now all conversations that it can belong to are known. */
  async #listFiled(place: Place): Promise<Page> {
    const { isMirrored = () => true } = this.#context
    const isMissing = (message: GmailMessage) =>
      !isMirrored(message.id) && isOfKnownConversation(message, this.#context)
    const now = this.#feed.clock.now().getTime()
    const knownUntil = place.knownUntil ? Date.parse(place.knownUntil) : now - LONGEST_ABSENCE_MS
    // This machine's clock can be wrong by hours, and Gmail may hold a mail back for a while after it has dated it.
    const since = Math.floor((knownUntil - DAY_MS) / 1000)
    const waiting = await newestOf(this.#feed, { q: `after:${since} -in:drafts` }, isMissing)
    return { place: { ...place, waiting, toList: undefined } }
  }
}

export function isOfKnownConversation({ threadId = '' }: GmailMessage, context: SyncContext): boolean {
  return context.isKnownConversation?.(threadId) === true
}

/** The ids of the newest messages that Gmail lists there. */
async function newestOf(
  { client, firstSyncLimit }: Feed,
  place: { readonly labelIds: string } | { readonly q: string },
  isWanted = (_: GmailMessage) => true,
): Promise<string[]> {
  const ids: string[] = []
  let pageToken: string | undefined
  do {
    const page = await client.get<GmailMessageList>('/messages', { ...place, maxResults: MAX_LIST_PAGE, pageToken })
    ids.push(...(page?.messages ?? []).filter(isWanted).map(({ id }) => id))
    pageToken = page?.nextPageToken
  } while (pageToken && ids.length < firstSyncLimit)
  return ids.slice(0, firstSyncLimit)
}
