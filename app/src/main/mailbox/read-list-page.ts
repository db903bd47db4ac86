import type { Db } from '@tolvane/core/db/store.ts'
import type { MailSource, SyncContext } from '@tolvane/core/mail-source.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { MailRechecks } from '@tolvane/core/repos/mail/mail-rechecks.ts'
import type { AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo, type ProviderList } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { Discovery } from './discovery.ts'
import { RECHECKED_AT_ONCE, recheck } from './recheck-mail.ts'
import { doubtUnlisted, storeMail } from './store-page.ts'
import { syncContext } from './sync-context.ts'

/** As much as a provider gives in some seconds, with all that belongs to the mail. */
const PAGE_SIZE = 50

export type BrowsableSource = MailSource & Required<Pick<MailSource, 'browsePage'>>

export interface ListedMailbox {
  readonly db: Db
  readonly source: BrowsableSource
  readonly account: AccountRow
  readonly discovery: Discovery
}

/** Where a list, which begins with its newest mail, goes on. */
export interface ListPlace {
  /** Names the provider's next page. */
  readonly cursor?: string
  /** The provider's ids of the page before, and when its oldest mail came. */
  readonly lastIds: readonly string[]
  readonly reachesTo: string
}

export const NEWEST: ListPlace = { lastIds: [], reachesTo: '~' }

export interface ListPage {
  /** Messages that the mirror didn't show in this list. */
  readonly added: number
  /** Messages that it showed there, and that the list lacks. */
  readonly removed: number
  /** The provider sends the mail itself, and not only what it lists. */
  readonly isCostly: boolean
  readonly next: ListPlace
}

/** Brings one page of what the provider lists into the mirror, and takes out what the list lacks there. */
export async function readListPage(mailbox: ListedMailbox, list: ProviderList, from: ListPlace): Promise<ListPage> {
  const { db, source, account, discovery } = mailbox
  const mirror = new MailMirror(db)
  const isPlace = !list.locationId.startsWith('@')
  const placeId = isPlace && !list.search ? list.locationId : undefined
  const context = syncContext(db, account, (id) => mirror.shows(account.id, id, placeId))
  const request = {
    locationId: (isPlace && new MailboxRepo(db).locationRemoteId(list.locationId)) || list.locationId,
    search: list.search || undefined,
    cursor: from.cursor,
    pageSize: PAGE_SIZE,
  }
  const askedAt = new Date()
  const { messages, unread = [], nextCursor, ...page } = await source.browsePage(request, context)
  const added = messages.filter(({ id }) => !context.isMirrored?.(id)).length
  await discovery.knowPlacesOf(messages, source, account.id)
  const isSought = list.search !== '' || from !== NEWEST
  await storeMail(db, account.id, { messages, askedAt, isSought }, () => new MailRechecks(db).add(account.id, unread))

  const lastIds = page.listed ?? messages.map(({ id }) => id)
  const reachesTo = mirror.oldestOf(account.id, lastIds) ?? from.reachesTo
  const next = { cursor: nextCursor, lastIds, reachesTo }
  // What a search lacks may only be worded otherwise there.
  const isComparable = !list.search && list.locationId !== '@archive'
  const removed = isComparable ? await dropUnlisted(mailbox, context, placeId, from, next) : 0
  return { added, removed, isCostly: page.listed === undefined, next }
}

async function dropUnlisted(
  { db, source, account }: ListedMailbox,
  context: SyncContext,
  placeId: string | undefined,
  from: ListPlace,
  next: ListPlace,
): Promise<number> {
  const lacking = await doubtUnlisted(db, {
    accountId: account.id,
    placeId,
    listedIds: [...from.lastIds, ...next.lastIds], // mail of the same moment may stand on either page
    oldest: next.cursor ? next.reachesTo : '',
    newest: from.reachesTo,
  })
  // If there is more of it, the sync goes on with that.
  await recheck(db, source, context, lacking.slice(0, RECHECKED_AT_ONCE), new Date())
  return lacking.length
}
