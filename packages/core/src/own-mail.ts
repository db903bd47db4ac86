import type { MailAddress, SyncContext } from './mail-source.ts'

/**
 * Whether the user has written a mail that has this head. Web forms write from the user's own address as well, and name their
 * visitor for the answer.
 */
export function isWrittenByUser(
  { from, replyTo }: { readonly from?: MailAddress; readonly replyTo: readonly MailAddress[] },
  { myAddresses }: SyncContext,
): boolean {
  const isMine = (person?: MailAddress) => myAddresses.has(person?.address?.toLowerCase() ?? '')
  return isMine(from) && replyTo.every(isMine)
}
