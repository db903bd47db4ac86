import type { Db } from '@tolvane/core/db/store.ts'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { missingGoogleKeys, missingGraphKeys } from '../configuration/config.ts'

/** What the rules read of an account. One that is older than Gmail support has no provider, and is Microsoft's. */
export interface MailboxAccount {
  readonly provider?: string | null
  /** The Microsoft sign-in's handle on the user. */
  readonly home_account_id?: string | null
}

/** The sign-ins of both providers. Null while the client ids of one are not configured. */
export interface MailboxAuth {
  readonly auth: { signOut(homeAccountId: string): Promise<void> } | null
  readonly google: { signOut(): Promise<void> } | null
}

export function isGoogle(account: MailboxAccount | null): boolean {
  return account?.provider === 'google'
}

/** Asks the grant: a source that could send may still lack the user's consent. */
export async function canSendFrom(source: Pick<MailSource, 'capabilities'> | null): Promise<boolean> {
  return source !== null && (await source.capabilities()).send === 'available'
}

/** The settings that the account's provider still lacks. */
export function missingKeysFor(account: MailboxAccount | null): string[] {
  return isGoogle(account) ? missingGoogleKeys() : missingGraphKeys()
}

/** Drops the grant. The mail that was read with it stays. */
export async function signOutOf(account: MailboxAccount | null, { auth, google }: MailboxAuth): Promise<void> {
  if (isGoogle(account)) await google?.signOut()
  else if (account?.home_account_id) await auth?.signOut(account.home_account_id)
}

/** Another mailbox's draft would leave from the wrong address and land in the wrong Sent folder. */
export function refuseCrossMailboxSend(draftAccountId: string | null, liveAccountId: string | null): void {
  if (draftAccountId && draftAccountId === liveAccountId) return
  throw new Error(
    'This draft belongs to a mailbox that is no longer connected. Open the thread in that mailbox if you still want to send it.',
  )
}

/** Why the thread can't be answered, or null. The answer would leave from another address than its mail came to. */
export function whyUnanswerable(db: Db, threadId: string): string | null {
  const account = new AccountRepo(db).byId(new MailRepo(db).accountIdForThread(threadId) ?? '')
  return account?.disabled_at
    ? 'This mail belongs to a mailbox that is no longer connected. Connect that mailbox to answer it.'
    : null
}
