import { mapBounded } from '@tolvane/core/bounded.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import type { MailSource, MessageInput, SyncContext } from '@tolvane/core/mail-source.ts'
import { MailRechecks } from '@tolvane/core/repos/mail/mail-rechecks.ts'
import { type StoredMail, storeMail } from './store-page.ts'

/** After a long absence there can be thousands, and new mail must not wait for them all. */
const MOST_IN_A_PASS = 250
const CONCURRENCY = 4

/** As many as one asks for at once. */
export const RECHECKED_AT_ONCE = 50

/** Asks the provider for messages whose state is in doubt. */
export async function* recheckDue(
  db: Db,
  source: MailSource,
  context: SyncContext,
  now: Date,
): AsyncGenerator<StoredMail> {
  const rechecks = new MailRechecks(db)
  rechecks.addDiscarded(context.accountId)
  const due = rechecks.due(context.accountId, MOST_IN_A_PASS, now)
  for (let start = 0; start < due.length; start += RECHECKED_AT_ONCE) {
    yield recheck(db, source, context, due.slice(start, start + RECHECKED_AT_ONCE), now)
  }
}

/** One that can't be read is left for later, and keeps nobody else waiting. */
export async function recheck(
  db: Db,
  source: MailSource,
  context: SyncContext,
  remoteIds: readonly string[],
  now: Date,
): Promise<StoredMail> {
  const { accountId } = context
  const rechecks = new MailRechecks(db)
  const found: MessageInput[] = []
  const answeredIds: string[] = []
  await mapBounded(remoteIds, CONCURRENCY, async (id) => {
    try {
      // What the mirror holds may lack its files.
      found.push(...(await source.fetchMessages([id], { ...context, hasText: undefined })))
      answeredIds.push(id)
    } catch (error) {
      if (error instanceof NotSignedInError) throw error
      console.warn('[sync] a message could not be read and is left for later:', failureText(error))
      rechecks.postpone(accountId, id, now)
    }
  })
  const foundIds = new Set(found.map(({ id }) => id))
  const goneIds = answeredIds.filter((id) => !foundIds.has(id))
  return storeMail(db, accountId, { messages: found, removedIds: goneIds }, () =>
    rechecks.settle(accountId, answeredIds),
  )
}
