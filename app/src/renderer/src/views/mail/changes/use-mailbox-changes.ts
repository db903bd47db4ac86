import { useRef } from 'react'
import type { ConversationActionView, MailMutationTargetView } from '#shared/views/mailbox.ts'
import type { IsoTime } from '#shared/views/values.ts'
import { useLatest } from '../../../hooks/use-latest.ts'
import { ipcErrorMessage } from '../../../ipc-error-message.ts'
import {
  allMatchingSelected,
  changeFailed,
  runBegun,
  runFinished,
  runOutdated,
  runRefused,
  threadChangeBegun,
  threadChanged,
  threadChangeEnded,
  undoBegun,
  undone,
  undoRefused,
} from '../state/change-transitions.ts'
import {
  type ChangeRun,
  checkedThreads,
  type InboxNotice,
  type InboxState,
  listedSet,
  matchingQuery,
  type Selection,
  selectedCount,
} from '../state/inbox-state.ts'
import type { Update } from '../state/list-transitions.ts'
import type { InboxReads } from '../state/use-inbox-reads.ts'
import { undoOperations } from './undo-operations.ts'

/** An open conversation, and when the newest mail came that the user was shown of it. */
export interface ShownThread {
  readonly threadId: string
  readonly newestShown: IsoTime
}

export interface MailboxChanges {
  readonly changeSelection: (selection: Selection, action: ConversationActionView) => Promise<void>
  readonly changeThread: (thread: ShownThread, action: ConversationActionView) => Promise<void>
  /** For what the user has looked at without asking for anything: it tells only of a failure. */
  readonly markRead: (thread: ShownThread) => Promise<void>
  readonly undo: (notice: InboxNotice) => Promise<void>
}

/** Changes in the mailbox itself. What comes of each shows once the provider has answered. */
export function useMailboxChanges(
  state: InboxState,
  update: Update,
  refreshList: InboxReads['refreshList'],
  onRefresh = () => {},
): MailboxChanges {
  const latest = useLatest(state)
  const underWay = useRef(new Set<string>())

  const changeSelection = async (selection: Selection, action: ConversationActionView) => {
    const threadIds = checkedThreads({ ...state, selection })
    const run = { groupId: crypto.randomUUID(), selection, threadIds, listed: listedSet(state) }
    update(runBegun(run))
    try {
      const result = await window.tolvane.mutateMailbox(targetOf(selection, state), action, run.groupId)
      if (result.countChanged === undefined) {
        update(runFinished(run, action, result))
        onRefresh()
      } else {
        await refreshList() // the user agrees to what it shows
        update(runOutdated(run))
        confirmCount(run, result.countChanged)
      }
    } catch (error) {
      update(runRefused(run, ipcErrorMessage(error)))
    }
  }

  /** The change itself isn't made then: the user looks at the new set first. */
  const confirmCount = ({ selection, listed }: ChangeRun, count: number) => {
    if (!latest.current || listedSet(latest.current) !== listed) return // it would mean other conversations
    const [before, now] = [selectedCount(selection), count].map((number) => number.toLocaleString())
    const question = `The matching count changed from ${before} to ${now}. Review and confirm the new set?`
    if (window.confirm(question)) update(allMatchingSelected(count))
  }

  const changeOne = async (
    { threadId, newestShown }: ShownThread,
    action: ConversationActionView,
    isAskedFor: boolean,
  ) => {
    const change = `${threadId} ${JSON.stringify(action)}`
    if (underWay.current.has(change)) return // the second press of a double click
    underWay.current.add(change)
    if (isAskedFor) update(threadChangeBegun(threadId))
    try {
      const target = {
        kind: 'conversations',
        conversationIds: [threadId],
        newestShown: { [threadId]: newestShown },
      } as const
      const result = await window.tolvane.mutateMailbox(target, action)
      update(threadChanged(threadId, action, result, isAskedFor))
      onRefresh()
    } catch (error) {
      update(changeFailed({ sentence: ipcErrorMessage(error), isQuiet: !isAskedFor }))
    } finally {
      underWay.current.delete(change)
      if (isAskedFor) update(threadChangeEnded(threadId))
    }
  }

  return {
    changeSelection,
    changeThread: (thread, action) => changeOne(thread, action, true),
    markRead: (thread) => changeOne(thread, { kind: 'set-read', read: true }, false),
    async undo(notice) {
      update(undoBegun(notice))
      const left = new Set(notice.operationIds)
      try {
        await undoOperations(notice.operationIds, (id) => left.delete(id))
        update(undone(notice))
      } catch (error) {
        // What has been undone would be refused the next time, and end the undo of the others.
        update(undoRefused(notice, [...left], ipcErrorMessage(error)))
      }
      onRefresh()
    },
  }
}

function targetOf(selection: Selection, state: InboxState): MailMutationTargetView {
  if (selection.kind === 'matching') {
    const { confirmedCount, listedAt } = selection
    return { kind: 'query', query: matchingQuery(state), confirmedCount, listedAt }
  }
  const { threadIds } = selection
  const newestShown = Object.fromEntries([...state.newestShown].filter(([threadId]) => threadIds.has(threadId)))
  return { kind: 'conversations', conversationIds: [...threadIds], newestShown }
}
