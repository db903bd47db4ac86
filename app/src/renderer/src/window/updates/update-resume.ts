import type { MailboxQueryView } from '#shared/views/mailbox.ts'

/** Where the user was in the mail view. No word of any mail. */
export interface InboxResume {
  readonly query: MailboxQueryView
  readonly threadId?: string
}

let remembered: InboxResume | undefined
let restored: InboxResume | undefined

/** For the start after an update. */
export function rememberUpdateInbox(state: InboxResume): void {
  remembered = state
}

export function rememberedUpdateInbox(): InboxResume | undefined {
  return remembered
}

/** The next mail view begins here. */
export function restoreUpdateInbox(state: InboxResume): void {
  restored = state
}

export function readUpdateInbox(): InboxResume | undefined {
  return restored
}

export function consumeUpdateInbox(): void {
  restored = undefined
}
