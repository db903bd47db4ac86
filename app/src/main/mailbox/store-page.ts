import { setImmediate } from 'node:timers/promises'
import type { Db } from '@tolvane/core/db/store.ts'
import { ACCOUNT_SCOPE, type FolderSnapshot, type SyncPage } from '@tolvane/core/mail-source.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'

export interface StoredPage {
  /** Messages written, whether new or known. */
  readonly upserted: number
  /** Messages that were in the mirror and are gone. */
  readonly removed: number
}

/**
 * Brings one page of changes into the mirror, wholly or not at all. A cursor is written after all that it stands for: one
 * that outlived its page would make the next pass skip that mail for good.
 */
export async function storePage(db: Db, accountId: string, page: SyncPage): Promise<StoredPage> {
  const mirror = new MailMirror(db)
  const listings = (page.wasFullResync && page.snapshot) || []
  await breath() // the source has just made text of the page's mail
  let { upserted, removed } = db.transaction(() => {
    const upserted = mirror.upsertMessages(page.upserts)
    let removed = 0
    for (const [folderId, removals] of Map.groupBy(page.removed, (removal) => removal.folderId)) {
      const ids = removals.map(({ id }) => id)
      removed += mirror.markDeleted(ids, folderId, accountId)
    }
    if (listings.length === 0) saveCursor(db, accountId, page)
    return { upserted, removed }
  })()
  if (listings.length > 0) {
    removed += await removeUnlisted(mirror, accountId, listings)
    saveCursor(db, accountId, page)
  }
  await breath() // the store tidies up after new mail
  return { upserted, removed }
}

/**
 * Mail that left while the cursor was too old is named by no removal, now or later: only the full listing lacks it. A
 * folder can hold so much that it is compared in steps.
 */
async function removeUnlisted(
  mirror: MailMirror,
  accountId: string,
  listings: readonly FolderSnapshot[],
): Promise<number> {
  let removed = 0
  for (const { folderId, ids, capped } of listings) {
    for (const step of mirror.reconcileFolder(accountId, folderId, ids, capped)) {
      removed += step
      await breath()
    }
  }
  return removed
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
