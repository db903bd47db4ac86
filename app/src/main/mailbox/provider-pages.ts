import { setImmediate } from 'node:timers/promises'
import type { Db } from '@tolvane/core/db/store.ts'
import type { BrowsePageResult, MailSource } from '@tolvane/core/mail-source.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { AccountRepo, type AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { type MailboxQuery, MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { MailboxHydrationView } from '#shared/views/mailbox.ts'

const PAGE_SIZE = 200
/** A page of Gmail's conversations can hold thousands of messages: too many to be stored at one go. */
const STORED_AT_ONCE = 50

/** The part of a query that the provider pages through. Its cursor is found by these members in this order. */
interface ListedMail {
  readonly locationId: string
  readonly search: string
}

type BrowsableSource = MailSource & Required<Pick<MailSource, 'browsePage'>>

/**
 * Brings mail into the mirror that the sync leaves out: other folders, older mail, what a search finds. It comes page by
 * page, as far as somebody looks, and a list once paged through is not asked for again.
 */
export class ProviderPages {
  readonly #db: Db
  readonly #mailbox: MailboxRepo
  readonly #source: () => MailSource | null
  readonly #isOnline: () => boolean
  /** The page that is being fetched of each list. */
  readonly #running = new Map<string, Promise<MailboxHydrationView>>()

  constructor(db: Db, source: () => MailSource | null, isOnline: () => boolean) {
    this.#db = db
    this.#mailbox = new MailboxRepo(db)
    this.#source = source
    this.#isOnline = isOnline
  }

  /** Fetches the next page. Whoever asks for the same list meanwhile gets the same page. */
  async hydrate(account: AccountRow, query: MailboxQuery): Promise<MailboxHydrationView> {
    const source = await this.#browsableSource()
    if (!source) return { added: 0, complete: false, localCacheOnly: true }
    const list = listedMail(query)
    const key = keyOf(account, list)
    const page =
      this.#running.get(key) ?? this.#fetchNext(source, account, list).finally(() => this.#running.delete(key))
    this.#running.set(key, page)
    return page
  }

  /** Fetches all that the provider has for the query, and then gives the number of conversations that match it. */
  async count(account: AccountRow, query: MailboxQuery): Promise<number> {
    const list = listedMail(query)
    const key = keyOf(account, list)
    while (this.#running.has(key)) await this.#running.get(key)?.catch(() => {})
    this.#mailbox.resetCursor(account.id, list.locationId, list)
    for (let isComplete = false; !isComplete; ) {
      const page = await this.hydrate(account, query)
      if (page.localCacheOnly) {
        throw new Error('An exact provider-backed count is unavailable offline or without remote-search access.')
      }
      isComplete = page.complete
    }
    return this.#mailbox.count(account.id, query)
  }

  /** Null when no page can be had now. */
  async #browsableSource(): Promise<BrowsableSource | null> {
    const source = this.#source()
    if (!source || !canBrowse(source) || !this.#isOnline()) return null
    return (await source.capabilities()).remoteSearch === 'available' ? source : null
  }

  async #fetchNext(source: BrowsableSource, account: AccountRow, list: ListedMail): Promise<MailboxHydrationView> {
    const { locationId, search } = list
    const cursor = this.#mailbox.cursor(account.id, locationId, list)
    if (cursor?.exhausted) return { added: 0, complete: true, localCacheOnly: false }
    const request = {
      locationId: locationId.startsWith('@') ? locationId : (this.#mailbox.locationRemoteId(locationId) ?? locationId),
      search: search || undefined,
      cursor: cursor?.providerCursor ?? undefined,
      pageSize: PAGE_SIZE,
    }
    const myAddresses = new Set(new AccountRepo(this.#db).all().map(({ email }) => email.toLowerCase()))
    const page = await source.browsePage(request, { accountId: account.id, mailbox: account.email, myAddresses })
    await this.#store(account, list, page)
    const { messages, nextCursor, metadataComplete } = page
    return { added: messages.length, complete: !nextCursor && metadataComplete, localCacheOnly: false }
  }

  /** The cursor comes last: after a crash the same page is fetched again. */
  async #store({ id }: AccountRow, list: ListedMail, { messages, nextCursor }: BrowsePageResult): Promise<void> {
    const mirror = new MailMirror(this.#db)
    for (let start = 0; start < messages.length; start += STORED_AT_ONCE) {
      mirror.upsertMessages(messages.slice(start, start + STORED_AT_ONCE))
      await setImmediate()
    }
    this.#mailbox.saveCursor(id, list.locationId, list, nextCursor)
  }
}

function canBrowse(source: MailSource): source is BrowsableSource {
  return source.browsePage !== undefined
}

function listedMail({ locationId, search }: MailboxQuery): ListedMail {
  return { locationId: locationId || '@all', search: search?.trim() ?? '' }
}

function keyOf({ id }: AccountRow, list: ListedMail): string {
  return `${id}:${JSON.stringify(list)}`
}
