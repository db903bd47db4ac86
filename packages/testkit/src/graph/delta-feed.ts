import type { FakeMailbox } from './fake-mailbox.ts'
import { type GraphAnswer, type GraphCall, Refusal, selected } from './graph-answers.ts'
import type { FolderNews } from './mailbox-log.ts'
import type { GraphRecord } from './message-record.ts'

/** What a folder's reader is being told, page by page. */
interface Round {
  readonly pages: readonly (readonly FolderNews[])[]
  /** The mailbox's version when the round began. Later changes belong to the next one. */
  readonly version: number
}

/** Where a link goes on: in the round under way, or with a new one about what changed since the version. */
interface Cursor extends Pick<GraphCall, 'select'> {
  readonly folderId: string
  readonly version: number
  readonly round?: Round
}

/** What changed in a folder, in rounds: next links lead through one, its delta link to the one after. */
export class DeltaFeed {
  readonly #mailbox: FakeMailbox
  readonly #cursors = new Map<string, Cursor>()

  constructor(mailbox: FakeMailbox) {
    this.#mailbox = mailbox
  }

  /** The service forgets its links, as it does after some weeks, or in the middle of a long listing. */
  expire(): void {
    this.#cursors.clear()
  }

  answer(call: GraphCall, folderId: string, show: (message: GraphRecord) => object): GraphAnswer {
    const cursor = this.#cursor(call, folderId)
    const { pages, version } = cursor.round ?? this.#newRound(call, cursor)
    const [entries = [], ...rest] = pages
    const value = entries.map((news) => this.#entry(cursor, news, show))
    const { select } = cursor
    if (rest.length > 0) {
      const next = this.#link(call.url, { ...cursor, round: { pages: rest, version } })
      return { status: 200, body: { value, '@odata.nextLink': next } }
    }
    if (call.hasEndlessLinks) {
      const isEnd = entries.length === 0 && cursor.round
      const next = isEnd ? call.url.href : this.#link(call.url, { ...cursor, round: { pages: [], version } })
      return { status: 200, body: { value, '@odata.nextLink': next } }
    }
    return { status: 200, body: { value, '@odata.deltaLink': this.#link(call.url, { folderId, select, version }) } }
  }

  /** A changed message comes with its id, what changed and where it lies, but for the fields that nobody wanted. */
  #entry(
    { folderId, select }: Cursor,
    { id, fields, hasLeft }: FolderNews,
    show: (message: GraphRecord) => object,
  ): object {
    const message = this.#mailbox.messages.get(id)
    if (hasLeft || message?.parentFolderId !== folderId) {
      return { id, '@removed': { reason: message ? 'changed' : 'deleted' } }
    }
    const changed = fields && new Set([...fields, 'parentFolderId'].filter((field) => !select || select.has(field)))
    return selected({ select: changed ?? select }, show(message))
  }

  #newRound({ prefer, url }: GraphCall, { folderId, version }: Cursor): Round {
    const size = Number(/odata\.maxpagesize=(\d+)/.exec(prefer)?.[1] ?? 10)
    const { log, habits } = this.#mailbox
    const news = version === 0 ? this.#listing(folderId) : log.newsSince(version, folderId, habits.hidesMovedMail)
    const most = Number(url.searchParams.get('$top') ?? Number.POSITIVE_INFINITY) // it cuts the listing short
    return { pages: pagesOf(strewn(news.slice(0, most)), size), version: log.version }
  }

  #listing(folderId: string): FolderNews[] {
    const held = [...this.#mailbox.messages.values()].filter((message) => message.parentFolderId === folderId)
    return held.map(({ id }) => ({ id, fields: null, hasLeft: false }))
  }

  #link(url: URL, cursor: Cursor): string {
    const token = crypto.randomUUID()
    this.#cursors.set(token, cursor)
    return `${url.origin}${url.pathname}?${cursor.round ? '$skiptoken' : '$deltatoken'}=${token}`
  }

  #cursor({ url, select }: GraphCall, folderId: string): Cursor {
    const token = url.searchParams.get('$skiptoken') ?? url.searchParams.get('$deltatoken')
    if (token === null) return { folderId, select, version: 0 }
    const cursor = this.#cursors.get(token)
    if (cursor?.folderId === folderId) return cursor
    throw new Refusal(
      410,
      'SyncStateNotFound',
      'The sync state generation is not found; full synchronization required.',
    )
  }
}

/** In an order that means nothing. */
function strewn(news: readonly FolderNews[]): FolderNews[] {
  return [...news.filter((_, at) => at % 2 === 1), ...news.filter((_, at) => at % 2 === 0)]
}

/** A long round repeats the end of each page on the next one, and has some empty pages before it ends. */
function pagesOf(news: readonly FolderNews[], size: number): FolderNews[][] {
  if (news.length <= size) return [[...news]]
  const pages = [news.slice(0, size)]
  for (let told = size; told < news.length; told += size - 1) pages.push(news.slice(told - 1, told - 1 + size))
  return [...pages, [], []]
}
