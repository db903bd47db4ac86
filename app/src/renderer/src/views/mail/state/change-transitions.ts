import { UNDO_SECONDS } from '#shared/undo-time.ts'
import type { ConversationActionView, ConversationView, MailMutationResultView } from '#shared/views/mailbox.ts'
import { changeFailure, changeNotice } from '../changes/change-texts.ts'
import {
  type ChangeFailure,
  type ChangeRun,
  checkedThreads,
  type InboxNotice,
  type InboxState,
  listedSet,
  NOTHING,
  noticeOf,
  type Selection,
  selectedCount,
  threadsOf,
} from './inbox-state.ts'
import type { Transition } from './list-transitions.ts'

export const threadChecked =
  (threadId: string, isChecked: boolean): Transition =>
  (state) => {
    const others = checkedThreads(state).difference(new Set([threadId]))
    return { ...state, selection: threadsOf(isChecked ? [...others, threadId] : others) }
  }

export const threadsSelected =
  (threadIds: Iterable<string>): Transition =>
  (state) => ({ ...state, selection: threadsOf(threadIds) })

export const allMatchingSelected =
  (confirmedCount: number): Transition =>
  (state) => ({ ...state, selection: { kind: 'matching', confirmedCount, listedAt: state.list?.readAt } })

/** What is being changed is no longer selected: a second press of the button must not send the same change again. */
export const runBegun =
  (run: ChangeRun): Transition =>
  (state) => ({
    ...state,
    runs: [...state.runs, run],
    selection: less(state.selection, run.selection),
    changeFailure: undefined,
  })

/** What failed is selected again. */
export const runFinished =
  (run: ChangeRun, action: ConversationActionView, result: MailMutationResultView): Transition =>
  (state) => {
    const failed = threadsOf(result.failed.map(({ threadId }) => threadId))
    return {
      ...afterChange(runEnded(state, run, failed), action, run.threadIds.difference(failed.threadIds)),
      revision: state.revision + 1,
      notice: laterNotice(state, changeNotice(action, result)),
      changeFailure: changeFailure(result) ?? state.changeFailure,
    }
  }

/** Nothing was changed: there are more or fewer than the user agreed to. Those on screen stay selected. */
export const runOutdated =
  (run: ChangeRun): Transition =>
  (state) =>
    runEnded(state, run, threadsOf(run.threadIds))

/** Nothing was changed, so all is selected that was. */
export const runRefused =
  (run: ChangeRun, sentence: string): Transition =>
  (state) => ({ ...runEnded(state, run, run.selection), changeFailure: { sentence } })

export const threadChangeBegun =
  (threadId: string): Transition =>
  (state) => ({ ...state, changing: [...state.changing, threadId], changeFailure: undefined })

export const threadChangeEnded =
  (threadId: string): Transition =>
  (state) => ({ ...state, changing: state.changing.filter((other) => other !== threadId) })

/**
 * A change of one conversation, which leaves the selection alone. Whether it is read doesn't read the list again: one that
 * shows the unread would lose the conversation while the user looks at it, and with it the way to the next.
 */
export const threadChanged =
  (threadId: string, action: ConversationActionView, result: MailMutationResultView, isAskedFor: boolean): Transition =>
  (state) => {
    const notice = isAskedFor ? changeNotice(action, result) : undefined
    return {
      ...afterChange(state, action, new Set(result.failed.length > 0 ? [] : [threadId])),
      revision: action.kind === 'set-read' ? state.revision : state.revision + 1,
      notice: laterNotice(state, notice && { ...notice, threadId }),
      changeFailure: laterFailure(state, changeFailure(result, !isAskedFor)),
    }
  }

export const changeFailed =
  (changeFailure: ChangeFailure | undefined): Transition =>
  (state) => ({ ...state, changeFailure: changeFailure && laterFailure(state, changeFailure) })

/** The notice stays for as long as it takes. */
export const undoBegun =
  (notice: InboxNotice): Transition =>
  (state) => ({ ...state, notice: { ...notice, endsAt: null }, changeFailure: undefined })

export const undone =
  (notice: InboxNotice): Transition =>
  (state) => ({
    ...afterUndo(state),
    notice: laterOffer(state, notice) ?? noticeOf('Mailbox state restored exactly.', 3),
  })

/** Those that are left can be tried again for as long as after the change: a bad line takes its time. */
export const undoRefused =
  (notice: InboxNotice, left: readonly string[], sentence: string): Transition =>
  (state) => ({
    ...afterUndo(state),
    notice: laterOffer(state, notice) ?? {
      ...notice,
      operationIds: left,
      endsAt: Date.now() + UNDO_SECONDS * 1000,
    },
    changeFailure: { sentence },
  })

export const noticeShown =
  (notice: InboxNotice): Transition =>
  (state) => ({ ...state, notice })

export const reported =
  (report: InboxNotice): Transition =>
  (state) => ({ ...state, report })

/** A later one stays. */
export const noticeEnded =
  (ended: InboxNotice): Transition =>
  ({ notice, report, ...state }) => ({
    ...state,
    notice: notice === ended ? undefined : notice,
    report: report === ended ? undefined : report,
  })

/** One of a change that had nothing to change never takes the place of an Undo. */
function laterNotice({ notice: last }: InboxState, next: InboxNotice | undefined): InboxNotice | undefined {
  const givesWay =
    next === undefined || (next.operationIds.length === 0 && last !== undefined && last.operationIds.length > 0)
  return givesWay ? last : next
}

/** What the user didn't ask for never takes the place of what they did. */
function laterFailure({ changeFailure: last }: InboxState, next: ChangeFailure | undefined): ChangeFailure | undefined {
  const givesWay = next === undefined || (next.isQuiet && last !== undefined && !last.isQuiet)
  return givesWay ? last : next
}

function less(selection: Selection, gone: Selection): Selection {
  if (selection.kind === 'matching' || gone.kind === 'matching') return NOTHING
  return threadsOf(selection.threadIds.difference(gone.threadIds))
}

/** The way back from what the user has changed since. It would be lost under what comes of an earlier undo. */
function laterOffer({ notice }: InboxState, { operationIds }: InboxNotice): InboxNotice | undefined {
  return notice && notice.operationIds.length > 0 && notice.operationIds !== operationIds ? notice : undefined
}

function afterUndo(state: InboxState): InboxState {
  const { pane, opened, revision } = state
  const inReader = pane === 'reader' ? opened : undefined
  return {
    ...state,
    revision: revision + 1,
    awaited: state.awaited ?? (inReader && { threadId: inReader.threadId, since: 'undo' }),
  }
}

/** The user gets a selection back unless there is another by now, or a list in which it doesn't show. */
function runEnded(state: InboxState, run: ChangeRun, back: Selection): InboxState {
  const hasPlace = selectedCount(state.selection) === 0 && listedSet(state) === run.listed
  return {
    ...state,
    runs: state.runs.filter((other) => other !== run),
    selection: hasPlace ? back : state.selection,
  }
}

/** The list's next reading says whether an open conversation has left it. */
function afterChange(state: InboxState, action: ConversationActionView, changed: ReadonlySet<string>): InboxState {
  if (action.kind === 'set-read') return withReadState(state, changed, action.read)
  const { opened } = state
  if (!opened || !changed.has(opened.threadId)) return state
  return { ...state, awaited: { threadId: opened.threadId, since: 'change' } }
}

function withReadState(state: InboxState, changed: ReadonlySet<string>, isRead: boolean): InboxState {
  const { list, opened, keptUnread } = state
  const mark = (row: ConversationView) =>
    changed.has(row.threadId) ? { ...row, unread: !isRead, markedUnread: false } : row
  return {
    ...state,
    list: list && { ...list, rows: list.rows.map(mark) },
    opened: opened && mark(opened),
    keptUnread: isRead ? keptUnread.difference(changed) : keptUnread.union(changed),
  }
}
