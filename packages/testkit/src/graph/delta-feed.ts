import type { FakeMailbox, GraphRecord } from './fake-mailbox.ts'
import { type GraphAnswer, type GraphCall, Refusal, selected } from './graph-answers.ts'

/** What a folder's reader is being told, page by page. */
interface Round {
  readonly ids: readonly string[]
  readonly told: number
  /** The mailbox's version when the round began. Later changes belong to the next one. */
  readonly version: number
}

/** Where a link goes on: in the round under way, or with a new one about what changed since the version. */
interface Cursor {
  readonly folderId: string
  readonly select: string | null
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

  /** The service forgets its links, as it does after some weeks. */
  expire(): void {
    this.#cursors.clear()
  }

  answer(call: GraphCall, folderId: string, show: (message: GraphRecord) => object): GraphAnswer {
    const cursor = this.#cursor(call.url.searchParams, folderId)
    const { select, round = this.#newRound(folderId, cursor.version) } = cursor
    const size = Number(/odata\.maxpagesize=(\d+)/.exec(call.prefer)?.[1] ?? 10)
    const told = round.told + size
    const value = round.ids.slice(round.told, told).map((id) => {
      const message = this.#mailbox.isIn(folderId, id) && this.#mailbox.messages.get(id)
      return message ? selected(select, show(message)) : { id, '@removed': { reason: 'deleted' } }
    })
    const next =
      told < round.ids.length
        ? { '@odata.nextLink': this.#link(call.url, { ...cursor, round: { ...round, told } }) }
        : { '@odata.deltaLink': this.#link(call.url, { folderId, select, version: round.version }) }
    return { status: 200, body: { value, ...next } }
  }

  #newRound(folderId: string, since: number): Round {
    return { ids: this.#mailbox.changedSince(folderId, since), told: 0, version: this.#mailbox.version }
  }

  #link(url: URL, cursor: Cursor): string {
    const token = crypto.randomUUID()
    this.#cursors.set(token, cursor)
    return `${url.origin}${url.pathname}?${cursor.round ? '$skiptoken' : '$deltatoken'}=${token}`
  }

  #cursor(query: URLSearchParams, folderId: string): Cursor {
    const token = query.get('$skiptoken') ?? query.get('$deltatoken')
    if (token === null) return { folderId, select: query.get('$select'), version: 0 }
    const cursor = this.#cursors.get(token)
    if (cursor?.folderId === folderId) return cursor
    throw new Refusal(
      410,
      'SyncStateNotFound',
      'The sync state generation is not found; full synchronization required.',
    )
  }
}
