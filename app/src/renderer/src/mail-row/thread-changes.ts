import type { Undoable } from '#shared/bridge.ts'
import type { IsoTime } from '#shared/views/values.ts'
import { plural } from '../components/plural.ts'
import type { Describe } from '../rows/row-menu/run-row-actions.ts'

/** What a row's menu does to threads, and what it then says. */
export interface ThreadChange {
  /** `newestShown` is the time of the newest message that the user has seen of the thread, if that is known. */
  readonly change: (threadId: string, newestShown?: IsoTime) => Promise<Undoable>
  readonly describe: Describe
  /** Of threads that stayed as they were, if there is more to say than that. */
  readonly explain?: (unchangedIds: readonly string[], newestShown: NewestShown) => Promise<string | undefined>
}

export type NewestShown = (threadId: string) => IsoTime | undefined

/**
 * The store neither closes nor snoozes a thread on which somebody has written since the user saw it. Its row goes all the same,
 * until the new mail has been judged, so the user has to hear why.
 */
export async function leftForNewMail(
  unchangedIds: readonly string[],
  newestShown: NewestShown,
): Promise<string | undefined> {
  const hasNewMail = async (threadId: string) => {
    const shown = newestShown(threadId)
    const messages = shown ? await window.tolvane.threadMessages(threadId).catch(() => []) : []
    return messages.some(({ isFromMe, receivedAt }) => !isFromMe && shown && receivedAt > shown)
  }
  const count = (await Promise.all(unchangedIds.map(hasNewMail))).filter(Boolean).length
  if (count === 0) return undefined
  return `Left ${plural(count, 'thread')} open — new mail has come in, and shows here once it is judged`
}

export const COMPLETE: ThreadChange = {
  change: (threadId, newestShown) => window.tolvane.completeThread(threadId, newestShown),
  describe: (count) => `Marked ${plural(count, 'thread')} done`,
  explain: leftForNewMail,
}

export const SNOOZE: ThreadChange = {
  change: (threadId, newestShown) => window.tolvane.snoozeThread(threadId, 'tomorrow', newestShown),
  describe: (count) => `Snoozed ${plural(count, 'thread')} until tomorrow`,
  explain: leftForNewMail,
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
