import type { Db } from '../../db/store.ts'
import { MailRepo } from '../mail/mail.ts'
import { AccountRepo } from '../mailbox/accounts.ts'

/**
 * The user's own, in lower case: those of all their mailboxes, and the one that they write from in this one. Nobody writes to
 * themselves by answering.
 */
export function ownAddresses(db: Db, accountId: string): ReadonlySet<string> {
  const signInNames = new AccountRepo(db).all().map(({ email }) => email.trim().toLowerCase())
  return new Set([...signInNames, new MailRepo(db).usualSender(accountId)].filter((address) => address !== null))
}
