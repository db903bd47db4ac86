import type { ThreadMessageView } from '#shared/views/mail.ts'
import type { ConversationView } from '#shared/views/mailbox.ts'
import { draftsChanged } from './draft-transitions.ts'
import type { InboxState } from './inbox-state.ts'
import type { Transition } from './list-transitions.ts'

/** Coming to a conversation from another one, the user may read it after all. */
export const conversationOpened =
  (row: ConversationView): Transition =>
  (state) => ({
    ...state,
    pane: 'reader',
    opened: row,
    awaited: undefined,
    keptUnread:
      row.threadId === state.opened?.threadId ? state.keptUnread : state.keptUnread.difference(new Set([row.threadId])),
  })

/** Its messages have come. The list may have found only one of them, and not the one that is unread. */
export const conversationRead =
  (threadId: string, messages: readonly ThreadMessageView[]): Transition =>
  (state) => {
    const { opened } = state
    if (opened?.threadId !== threadId) return state
    const unread = opened.markedUnread || messages.some(({ isUnread }) => isUnread)
    return { ...state, opened: { ...opened, unread } }
  }

/** An open conversation stays marked there. */
export const listShown: Transition = (state) => (state.pane === 'list' ? state : { ...state, pane: 'list' })

/** The same, but a narrow window that shows its folders goes on with them. */
export const readerLeft: Transition = (state) => (state.pane === 'reader' ? listShown(state) : state)

export const foldersShown: Transition = (state) => ({ ...state, pane: 'folders' })

/** It leaves every list, and the reader too unless the user has gone on to another. */
export const conversationHidden =
  (threadId: string): Transition =>
  (state) => {
    const next = listOutdated(state)
    return state.opened?.threadId === threadId ? { ...listShown(next), opened: undefined } : next
  }

/** Another part of the window has changed something, maybe drafts, and taken these threads off every screen. */
export const changedElsewhere =
  (hiddenThreadIds: readonly string[]): Transition =>
  (state) =>
    hiddenThreadIds.reduce((next, threadId) => conversationHidden(threadId)(next), draftsChanged(state))

/** Something has changed that the list shows. */
export const listOutdated: Transition = (state) => ({ ...state, revision: state.revision + 1 })

/** There is mail in the open conversation that the reader doesn't show. */
export const threadOutdated: Transition = (state) => ({ ...state, threadRevision: state.threadRevision + 1 })

/** Where the open conversation stands among all of the list. */
export function readerPosition({ list, opened }: InboxState): number {
  const at = list?.rows.findIndex(({ threadId }) => threadId === opened?.threadId) ?? 0
  return (list?.query.offset ?? 0) + Math.max(at, 0) + 1
}
