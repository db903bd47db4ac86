import type { Db } from '../../db/store.ts'
import { MailRepo } from '../mail/mail.ts'
import { AccountRepo } from './accounts.ts'

/** In lower case. Nobody else writes from these, but for web forms, which name their visitor for the answer. */
export function signInAddresses(db: Db): ReadonlySet<string> {
  return new Set(new AccountRepo(db).all().map(({ email }) => email.trim().toLowerCase()))
}

/**
 * The user's own, in lower case: those of all their mailboxes, and the one that they write from in this one. Nobody writes to
 * themselves by answering. But several people can write from one address, so it is not the user's on a thread where somebody
 * else is to be answered there.
 */
export function ownAddresses(db: Db, accountId: string, threadId: string | null): ReadonlySet<string> {
  const signInNames = signInAddresses(db)
  const usual = new MailRepo(db).usualSender(accountId)
  const isOthersToo = db.prepare(`
    SELECT 1 FROM message
     WHERE thread_id = ? AND is_from_me = 0 AND deleted_at IS NULL
       AND lower(coalesce(reply_to_json ->> '$[0].address', from_address)) = ?
  `)
  return usual === null || isOthersToo.get(threadId, usual) ? signInNames : signInNames.union(new Set([usual]))
}
