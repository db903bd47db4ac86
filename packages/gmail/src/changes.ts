import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import { ACCOUNT_SCOPE, type SyncContext, type SyncPage, type SyncScope } from '@tolvane/core/mail-source.ts'
import { isCurrent, type Place, readCursor, writtenCursor } from './cursor.ts'
import { GmailError } from './gmail-error.ts'
import type { GmailHistoryPage, GmailHistoryRecord, GmailMessage } from './gmail-records.ts'
import { DISCARDED, FOLDERS } from './labels.ts'
import { type Feed, isOfKnownConversation, Listing, type Page } from './listing.ts'
import { folderOf, isDiscarded, isDraft } from './message-reader.ts'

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
  readonly #listing: Listing

  constructor(feed: Feed, scope: SyncScope, context: SyncContext) {
    this.#feed = feed
    this.#scope = scope
    this.#context = context
    this.#watched = labelsFor(scope.folders)
    this.#listing = new Listing(feed, scope.label, this.#watched, context)
  }

  /** To read a whole listing takes many minutes. What happens meanwhile comes in between its pages. */
  async *pages(): AsyncGenerator<SyncPage> {
    const before = readCursor(this.#scope.cursor)
    let place = (before && (yield* this.#news(before))) ?? (yield* this.#newStart(before))
    while (!isCurrent(place)) {
      const page: Page = await this.#listing.next(place)
      yield this.#page(page)
      const current: Place | null = page.upserts ? yield* this.#news(page.place) : page.place
      if (!current) throw new Error('Gmail has already forgotten what happened since this listing began.')
      place = current
    }
    const renewed = await this.#listing.renewed(place)
    if (renewed) yield this.#page(renewed)
  }

  /** Gives null when Gmail no longer remembers that far back, which it does for a week or for mere hours. */
  async *#news(before: Place): AsyncGenerator<SyncPage, Place | null> {
    const askedAt = this.#feed.clock.now().toISOString()
    let place = before
    let answer: GmailHistoryPage | undefined
    do {
      // Asked from the last entry on, so that each page can be stored for good. Only from an empty one its token leads on.
      const pageToken = answer?.history ? undefined : answer?.nextPageToken
      answer = await this.#feed.client.getIfThere('/history', { startHistoryId: place.historyId, pageToken })
      if (!answer) return null
      const { history = [], nextPageToken } = answer
      const historyId = history.at(-1)?.id ?? (nextPageToken ? undefined : answer.historyId) ?? place.historyId
      const news = await this.#changesOf(history)
      place = { ...place, historyId, toList: place.toList ?? (nextPageToken ? 'filed mail' : undefined) }
      if (isCurrent(place)) place = { ...place, knownUntil: askedAt }
      yield this.#page({ ...news, place })
    } while (answer.nextPageToken)
    return place
  }

  async #changesOf(records: readonly GmailHistoryRecord[]): Promise<Pick<SyncPage, 'upserts' | 'removed' | 'unread'>> {
    const { client, reader } = this.#feed
    const { isMirrored = () => true } = this.#context
    const { touched, deleted } = touchedMail(records, this.#watched, isMirrored)
    const messages = await client.getMessages(touched, reader.requests)
    const discarded = messages.filter(isDiscarded).map(({ id }) => id)
    const kept = messages.filter((message) => !isDiscarded(message))
    // A filter may have let a question into the Inbox, and not the answer to it.
    const shown = new Set(kept.filter(folderOf).map(({ threadId }) => threadId))
    const isAnswer = (message: GmailMessage) =>
      !isDraft(message) && (shown.has(message.threadId) || isOfKnownConversation(message, this.#context))
    const wanted = kept.filter((message) => folderOf(message) || isMirrored(message.id) || isAnswer(message))
    return {
      upserts: await reader.messageInputs(wanted, this.#context),
      removed: [...deleted, ...discarded].map((id) => ({ id })),
      unread: touched.filter((id) => reader.requests.givenUp.has(id)),
    }
  }

  /** From here on nothing is missed, whatever becomes of the listing that follows. */
  async *#newStart(before: Place | null): AsyncGenerator<SyncPage, Place> {
    if (before) yield this.#page({ place: { ...before, toList: 'all anew' } }) // or nobody would know of it if this fails
    const askedAt = this.#feed.clock.now().toISOString()
    const profile = await this.#feed.client.get<{ historyId?: string }>('/profile')
    if (!profile?.historyId) throw new Error('Gmail did not say how far the mailbox is.')
    const { historyId } = profile
    const { knownUntil } = before ?? { knownUntil: askedAt }
    const place: Place = { historyId, knownUntil, waiting: [], read: 0, toList: before ? 'all anew' : 'all' }
    yield this.#page({ place })
    return place
  }

  #page({ place, ...news }: Page): SyncPage {
    const { label } = this.#scope
    const empty = { upserts: [], removed: [], wasFullResync: false }
    return { scope: ACCOUNT_SCOPE, label, ...empty, ...news, cursor: writtenCursor(place) }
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
    for (const { message, labelIds } of labelsAdded) {
      if (isMirrored(message.id) || labelIds.some((id) => watched.includes(id))) touched.add(message.id)
    }
    // Old mail that leaves the Inbox is no news, but what comes back from the Trash may be.
    for (const { message, labelIds } of labelsRemoved) {
      if (isMirrored(message.id) || labelIds.some((id) => DISCARDED.includes(id))) touched.add(message.id)
    }
    for (const { message } of messagesDeleted) deleted.push(message.id)
  }
  return { touched: [...touched], deleted }
}

/** Gmail's mailbox is synced by Inbox and Sent. Without either, by both. */
function labelsFor(folders: readonly string[] = []): string[] {
  const known = FOLDERS.map(({ id }) => id)
  const watched = folders.filter((id) => known.includes(id))
  return watched.length > 0 ? watched : known
}
