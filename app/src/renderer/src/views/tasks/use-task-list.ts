import { useState } from 'react'
import type { TaskCountsView, TaskRowView } from '#shared/views/tasks.ts'
import { useReading } from '../../hooks/use-reading.ts'
import { withOldRecords } from '../../rows/with-old-records.ts'
import type { TabId } from './task-tabs.ts'

export const TASK_PAGE = 200
export const MAX_TASK_LIMIT = 1000

export interface TaskList {
  readonly tab: TabId
  /** Also the one that is shown: it begins anew then. */
  readonly choose: (tab: TabId) => void
  /** Undefined until the tab has been read. What was read last stays until the next has been. */
  readonly rows: readonly TaskRowView[] | undefined
  readonly counts: TaskCountsView | undefined
  /** Who owes the user something, each once. */
  readonly owners: readonly string[]
  /** Null where the list can't be any longer. */
  readonly loadMore: (() => void) | null
  /** Why the last read failed, or ''. */
  readonly failure: string
  /** Ends when the answer is on screen. */
  readonly refresh: () => Promise<void>
}

interface Answer extends Pick<TaskList, 'counts' | 'owners'> {
  readonly subject: string
  readonly rows: readonly TaskRowView[]
}

const NOTHING: Answer = { subject: '', rows: [], counts: undefined, owners: [] }

/**
 * Rows, counts and owners always come from one read. Another `again` reads them once more. A navigation that names a tab
 * opens it, also when the user has gone to another one since.
 */
export function useTaskList(again: string, focus?: TabId, navigation?: number): TaskList {
  const [shown, setShown] = useState({ tab: focus ?? 'mine', opening: 0, limit: TASK_PAGE })
  const choose = (tab: TabId) => setShown(({ opening }) => ({ tab, opening: opening + 1, limit: TASK_PAGE }))
  const [followed, setFollowed] = useState(navigation)
  if (followed !== navigation) {
    setFollowed(navigation)
    if (focus) choose(focus)
  }
  const [last, setLast] = useState(NOTHING)
  const [failure, setFailure] = useState('')
  const { tab, opening, limit } = shown
  const subject = `${tab} ${opening}`
  const { refresh } = useReading({
    subject,
    again: `${limit} ${again}`,
    read() {
      setFailure('')
      const { tasks, taskCounts } = window.tolvane
      return Promise.all([tasks(tab, limit), taskCounts(), tasks('delegated', MAX_TASK_LIMIT)])
    },
    onRead([rows, counts, delegated]) {
      const owners = new Set(delegated.flatMap(({ owner }) => owner ?? []))
      setLast({ subject, rows: withOldRecords(rows, last.rows, ({ id }) => id), counts, owners: [...owners].sort() })
    },
    onFailure: setFailure,
  })
  return {
    tab,
    choose,
    rows: last.subject === subject ? last.rows : undefined,
    counts: last.counts,
    owners: last.owners,
    loadMore:
      limit < MAX_TASK_LIMIT
        ? () => setShown((now) => ({ ...now, limit: Math.min(now.limit * 2, MAX_TASK_LIMIT) }))
        : null,
    failure,
    refresh,
  }
}
