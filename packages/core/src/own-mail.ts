import type { MailAddress, SyncContext } from './mail-source.ts'

/**
 * Whether the user has written a mail that has this head. Web forms write from the user's own address as well, and name their
 * visitor for the answer. Mailing lists name themselves there: then the copy under Sent tells whose the mail is.
 */
export function isWrittenByUser(
  { from, replyTo }: { readonly from?: MailAddress; readonly replyTo: readonly MailAddress[] },
  { myAddresses }: Pick<SyncContext, 'myAddresses'>,
): boolean {
  const isMine = ({ address = '' }: MailAddress) => myAddresses.has(address.toLowerCase())
  const answered = replyTo.filter(({ address }) => address) // a name alone can't be answered
  return from !== undefined && isMine(from) && answered.every(isMine)
}
