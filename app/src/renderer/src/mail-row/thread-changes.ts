import type { Undoable } from '#shared/bridge.ts'
import type { IsoTime } from '#shared/views/values.ts'
import { type Describe, plural } from '../rows/row-menu/run-row-actions.ts'

/** What a row's menu does to threads, and what it then says. */
export interface ThreadChange {
  /** `newestShown` is the time of the newest message that the user has seen of the thread, if that is known. */
  readonly change: (threadId: string, newestShown?: IsoTime) => Promise<Undoable>
  readonly describe: Describe
}

export const COMPLETE: ThreadChange = {
  change: (threadId, newestShown) => window.tolvane.completeThread(threadId, newestShown),
  describe: (count) => `Marked ${plural(count, 'thread')} done`,
}

export const SNOOZE: ThreadChange = {
  change: (threadId, newestShown) => window.tolvane.snoozeThread(threadId, 'tomorrow', newestShown),
  describe: (count) => `Snoozed ${plural(count, 'thread')} until tomorrow`,
}

export const HIDE: ThreadChange = {
  change: (threadId) => window.tolvane.setThreadHidden(threadId, true),
  describe: (count) => `Hid ${plural(count, 'thread')} — still in your mailbox, just not here`,
}

export const RESTORE: ThreadChange = {
  change: (threadId) => window.tolvane.setThreadHidden(threadId, false),
  describe: (count) => `Put ${plural(count, 'thread')} back in the list`,
}

export const MARK_UNREAD: ThreadChange = {
  change: (threadId) => window.tolvane.markThreadUnread(threadId, true),
  describe: (count) => `Marked ${plural(count, 'thread')} unread here — your mailbox is unchanged`,
}

export const CLEAR_UNREAD: ThreadChange = {
  change: (threadId) => window.tolvane.markThreadUnread(threadId, false),
  describe: (count) => `Cleared the unread mark on ${plural(count, 'thread')}`,
}
