import type { Db } from '@tolvane/core/db/store.ts'
import { inSteps } from '@tolvane/core/in-steps.ts'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import { reviewHorizon } from '@tolvane/core/repos/mail/mail.ts'
import { AccountRepo, type AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { type MailboxQuery, MailboxRepo, type ProviderList } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { inBackground } from '@tolvane/core/request-gate.ts'
import type { MailboxHydrationView } from '#shared/views/mailbox.ts'
import { isWholeHistory } from '#shared/whole-history.ts'
import { Discovery } from './discovery.ts'
import { withReason } from './provider-failures.ts'
import { type BrowsableSource, type ListPlace, NEWEST, readListPage } from './read-list-page.ts'

/** On a page of the screen's list, unless it says otherwise. */
const PAGE_ROWS = 200

type PageNews = Pick<MailboxHydrationView, 'added' | 'removed'>

/** How far a list was read since somebody came to it, from its newest mail on. */
interface Visit {
  readonly begunAt: Date
  /** Every page is wanted, also when nothing new can be behind it. */
  readonly isThorough: boolean
  place: ListPlace
  /** A provider may lead in a circle. */
  readonly pastCursors: Set<string>
  /** The provider has no further page. */
  isOver: boolean
  /** A page brought nothing new, and all behind it was here when somebody last went through the whole list. */
  hasMetKnown: boolean
  isCostly: boolean
}

/**
 * Brings mail into the mirror that the sync leaves out: other folders, older mail, what a search finds. It comes page by
 * page, as far as somebody looks. Each visit begins with the newest mail, since nobody has told what changed meanwhile.
 */
export class ProviderPages {
  readonly #db: Db
  readonly #mailbox: MailboxRepo
  readonly #discovery: Discovery
  readonly #source: () => MailSource | null
  readonly #isOnline: () => boolean
  readonly #onMail: () => void
  readonly #visits = new Map<string, Visit>()
  /** The page that is being fetched of each list. */
  readonly #running = new Map<string, Promise<PageNews>>()

  /** `onMail` is told of each page that brought some, and reaches into the weeks whose mail the agents take up. */
  constructor(db: Db, source: () => MailSource | null, isOnline: () => boolean, onMail = () => {}) {
    this.#db = db
    this.#mailbox = new MailboxRepo(db)
    this.#discovery = new Discovery(db)
    this.#source = source
    this.#isOnline = isOnline
    this.#onMail = onMail
  }

  /** Fetches the next page. Whoever asks for the same list meanwhile gets the same page. */
  async hydrate(account: AccountRow, query: MailboxQuery, isNewVisit = false): Promise<MailboxHydrationView> {
    const source = await this.#browsableSource(account)
    if (!source) return { added: 0, complete: false, localCacheOnly: true }
    const list = providerList(query)
    const key = keyOf(account, list)
    const running = this.#running.get(key)
    const known = isNewVisit && !running ? undefined : this.#visits.get(key)
    const visit = known ?? newVisit()
    this.#visits.set(key, visit)
    const fetchNext = () => this.#fetchNext(source, account, list, visit).finally(() => this.#running.delete(key))
    // To read a whole history takes long, and others want to be served meanwhile.
    const isAwaited = visit.place === NEWEST || !isWholeHistory(query)
    const page = running ?? (isAwaited ? fetchNext() : inBackground(fetchNext))
    this.#running.set(key, page)
    const news = await page
    const complete = visit.isOver || visit.hasMetKnown
    return { ...news, complete, localCacheOnly: false, isPartial: this.#isPartial(account, query, visit) }
  }

  /** Fetches all that the provider has for the query, and then gives the number of conversations that match it. */
  async count(account: AccountRow, query: MailboxQuery): Promise<number> {
    const key = keyOf(account, providerList(query))
    while (this.#running.has(key)) await this.#running.get(key)?.catch(() => {})
    this.#visits.set(key, newVisit({ isThorough: true }))
    for (let isComplete = false; !isComplete; ) {
      const page = await this.hydrate(account, query)
      if (page.localCacheOnly) {
        throw new Error('An exact provider-backed count is unavailable offline or without remote-search access.')
      }
      isComplete = page.complete
    }
    return inSteps(this.#mailbox.counting(account.id, query))
  }

  /** Null when no page can be had now, or the user has connected another mailbox meanwhile: its mail is not this one's. */
  async #browsableSource({ id }: AccountRow): Promise<BrowsableSource | null> {
    const source = this.#source()
    const isConnected = new AccountRepo(this.#db).primary()?.id === id
    if (!source || !canBrowse(source) || !isConnected || !this.#isOnline()) return null
    return (await source.capabilities()).remoteSearch === 'available' ? source : null
  }

  async #fetchNext(source: BrowsableSource, account: AccountRow, list: ProviderList, visit: Visit): Promise<PageNews> {
    const wholeAt = this.#mailbox.wholeListReadAt(account.id, list)
    visit.isOver ||= this.#isDiscarding(account, list) || (wholeAt !== null && this.#isFollowed(source, account, list))
    if (visit.isOver) return { added: 0, removed: 0 }
    const mailbox = { db: this.#db, source, account, discovery: this.#discovery }
    const { added, removed, isCostly, next } = await withReason(source, readListPage(mailbox, list, visit.place))
    const { cursor = '', reachesTo } = next
    if (added > 0 && visit.place.reachesTo > reviewHorizon()) this.#onMail()
    const isOldNews = added === 0 && wholeAt !== null && reachesTo < wholeAt
    Object.assign(visit, { place: next, isCostly, hasMetKnown: isOldNews && !visit.isThorough })
    visit.isOver = cursor === '' || visit.pastCursors.has(cursor)
    visit.pastCursors.add(cursor)
    if (visit.isOver || visit.hasMetKnown) this.#mailbox.saveWholeList(account.id, list, visit.begunAt)
    return { added, removed }
  }

  /** What was thrown away is not for the mirror, and so not for the agents. */
  #isDiscarding({ id }: AccountRow, { locationId }: ProviderList): boolean {
    const role = this.#mailbox.locations(id).find((place) => place.id === locationId)?.systemRole
    return ['deleteditems', 'junkemail'].includes(role?.toLowerCase() ?? '')
  }

  /** The sync keeps a followed folder as it is at the provider. One cursor for all mail begins with the newest only. */
  #isFollowed({ cursorScope }: MailSource, account: AccountRow, { locationId, search }: ProviderList): boolean {
    if (cursorScope === 'account' || search) return false
    const remoteId = this.#mailbox.locationRemoteId(locationId)
    return new AccountRepo(this.#db).watchedFolders(account.id).some(({ id }) => id === remoteId)
  }

  /** Whether more mail may belong on the page that the query asks for, or right behind it. */
  #isPartial(account: AccountRow, query: MailboxQuery, { isOver, hasMetKnown, isCostly, place }: Visit): boolean {
    // Older mail can have come into the list since, but to look for it all is worth only what it costs.
    if (isOver || (hasMetKnown && (isCostly || isWholeHistory(query)))) return false
    if (isWholeHistory(query)) return true
    const { offset = 0, limit = PAGE_ROWS } = query
    const [next] = this.#mailbox.browse(account.id, { ...query, offset: offset + limit, limit: 1 })
    return !next || next.receivedAt < place.reachesTo
  }
}

function canBrowse(source: MailSource): source is BrowsableSource {
  return source.browsePage !== undefined
}

function newVisit({ isThorough = false } = {}): Visit {
  const place = { place: NEWEST, pastCursors: new Set<string>() }
  return { begunAt: new Date(), isThorough, ...place, isOver: false, hasMetKnown: false, isCostly: false }
}

function providerList({ locationId, search }: MailboxQuery): ProviderList {
  return { locationId: locationId || '@all', search: search?.trim() ?? '' }
}

function keyOf({ id }: AccountRow, list: ProviderList): string {
  return `${id}:${JSON.stringify(list)}`
}
