import type { MailboxQueryView } from '#shared/views/mailbox.ts'
import type { ViewId } from '../view-ids.ts'

/** Where the user was in the mail view. No word of any mail. */
export interface InboxResume {
  readonly query: MailboxQueryView
  readonly threadId?: string
}

/** A conversation that was open in a window over its view. */
export interface ThreadResume {
  readonly view: ViewId
  readonly threadId: string
}

let remembered: InboxResume | undefined
let restored: InboxResume | undefined
let rememberedThread: string | undefined
let restoredThread: ThreadResume | undefined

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

/** Without an id none is open. */
export function rememberUpdateThread(threadId?: string): void {
  rememberedThread = threadId
}

export function rememberedUpdateThread(): string | undefined {
  return rememberedThread
}

export function restoreUpdateThread(thread: ThreadResume): void {
  restoredThread = thread
}

/** Only the view that it was open over gets it, and only once. */
export function takeUpdateThread(view: string): string | undefined {
  if (restoredThread?.view !== view) return undefined
  const { threadId } = restoredThread
  restoredThread = undefined
  return threadId
}
