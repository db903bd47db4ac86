import { setImmediate } from 'node:timers/promises'
import type { Db } from '@tolvane/core/db/store.ts'
import { ACCOUNT_SCOPE, type MessageInput, type SyncPage } from '@tolvane/core/mail-source.ts'
import { type Listing, MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { MailRechecks } from '@tolvane/core/repos/mail/mail-rechecks.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'

export interface StoredMail {
  /** The provider's ids of the messages written, whether new or known. */
  readonly upsertedIds: readonly string[]
  /** Messages that were in the mirror and are gone. */
  readonly removed: number
  /** Messages that tell the agents something new, and have given their threads back to them. */
  readonly news: number
}

/** Few enough that nobody notices the wait for them. */
const STORED_AT_ONCE = 25

/** Brings one page of changes into the mirror. A cursor that outlived its mail would make the next pass skip that for good. */
export async function storePage(db: Db, accountId: string, page: SyncPage): Promise<StoredMail> {
  for (const listing of listingsOf(db, accountId, page)) await doubtUnlisted(db, listing)
  await breath() // the source has just made text of the page's mail
  const removedIds = page.removed.map(({ id }) => id)
  return storeMail(db, accountId, { messages: page.upserts, removedIds }, () => {
    new MailRechecks(db).add(accountId, page.unread ?? [])
    saveCursor(db, accountId, page)
  })
}

export interface ToldMail {
  readonly messages: readonly MessageInput[]
  readonly removedIds?: readonly string[]
  /** When the provider was asked, if nobody tells later what has changed meanwhile. */
  readonly askedAt?: Date
  /** Somebody searched for it, or went through older mail, and so reads it themself. */
  readonly isSought?: boolean
}

/** Step by step, and last of all, at once, what is gone and whatever must not be written before its mail. */
export async function storeMail(
  db: Db,
  accountId: string,
  { messages, removedIds = [], askedAt, isSought }: ToldMail,
  writeLast: () => void,
): Promise<StoredMail> {
  const mirror = new MailMirror(db)
  let news = 0
  for (let start = 0; start < messages.length; start += STORED_AT_ONCE) {
    news += mirror.upsertMessages(messages.slice(start, start + STORED_AT_ONCE), askedAt, isSought)
    await breath() // the store tidies up after new mail
  }
  const removed = db.transaction(() => {
    writeLast()
    return mirror.markDeleted(removedIds, accountId)
  })()
  return { upsertedIds: messages.map(({ id }) => id), removed, news }
}

/**
 * Mail that a listing lacks may be gone or only have been filed elsewhere, so the provider has to be asked about each.
 * Gives the provider's ids. There can be so much of it that others must have their turn meanwhile.
 */
export async function doubtUnlisted(db: Db, listing: Listing): Promise<string[]> {
  const rechecks = new MailRechecks(db)
  const doubtful: string[] = []
  for (const ids of new MailMirror(db).unlisted(listing)) {
    rechecks.add(listing.accountId, ids)
    doubtful.push(...ids)
    await breath()
  }
  return doubtful
}

/** What the page tells of whole folders. It does so when there was no telling what had changed. */
function listingsOf(db: Db, accountId: string, { scope, snapshot }: SyncPage): Listing[] {
  if (!snapshot) return []
  // One cursor told the changes of all mail, so now all is in doubt that isn't listed, wherever it lies.
  if (scope === ACCOUNT_SCOPE) return [{ accountId, listedIds: snapshot.flatMap(({ ids }) => ids) }]
  const places = new MailboxRepo(db).locations(accountId)
  return snapshot.map(({ folderId, ids }) => {
    const placeId = places.find(({ remoteId }) => remoteId === folderId)?.id ?? folderId
    return { accountId, placeId, listedIds: ids }
  })
}

function saveCursor(db: Db, accountId: string, { scope, cursor }: SyncPage): void {
  if (!cursor) return
  const accounts = new AccountRepo(db)
  if (scope === ACCOUNT_SCOPE) accounts.saveSyncCursor(accountId, cursor)
  else accounts.saveDeltaLink(scope, cursor)
}

/** Lets others have their turn. The first immediate still comes before what arrived in the meantime, the second after. */
async function breath(): Promise<void> {
  await setImmediate()
  await setImmediate()
}
