import type { MailboxQueryView } from './views/mailbox.ts'

/** A list by date begins with the provider's newest mail and needs no more. Another order, or a search, needs all of it. */
export function isWholeHistory({ search, sort = 'date_desc' }: MailboxQueryView): boolean {
  return Boolean(search) || sort !== 'date_desc'
}
