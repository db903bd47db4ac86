import type { MailProvider } from '#shared/views/connection.ts'

/** What is asked of the mailbox, or what was granted. The grant decides what is promised, not the provider's name. */
export function mailboxAccessCopy(provider: MailProvider, connected: boolean, canSend: boolean): string {
  if (connected) {
    return canSend
      ? 'Messages are sent to recipients only when you choose Send; mailbox changes also require an explicit action and provider confirmation. AI processing sends content to the configured AI provider as described here.'
      : 'This connection can still be read, but its current grant cannot send or manage mailbox state.'
  }
  return provider === 'google'
    ? 'Gmail requests gmail.modify for reading, explicit sending, read state, archive, moves and labels; permanent deletion is not exposed.'
    : 'Outlook requests Mail.ReadWrite, Mail.Send and MailboxSettings.Read for the provider-backed Inbox; every write remains manual.'
}

/** The grant in one line. */
export function mailboxPermissionSummary(provider: MailProvider | undefined): string {
  return provider === 'google'
    ? 'gmail.modify; explicit writes and sending only'
    : 'Mail.ReadWrite plus Mail.Send; explicit actions only'
}
