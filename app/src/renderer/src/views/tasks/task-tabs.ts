import type { TaskCountsView } from '#shared/views/tasks.ts'

/** "overdue" has tasks of both "mine" and "delegated", the others divide all tasks between them. */
export const TASK_TABS = ['mine', 'delegated', 'overdue', 'done'] as const

export type TabId = (typeof TASK_TABS)[number]

export const TAB_LABEL: Readonly<Record<TabId, string>> = {
  mine: 'Mine',
  delegated: 'Delegated',
  overdue: 'Overdue',
  done: 'Done',
}

const NOTHING: Readonly<Record<TabId, string>> = {
  mine: 'No tasks yet',
  delegated: 'Nothing is with anyone else',
  overdue: 'Nothing is overdue',
  done: 'Nothing finished yet',
}

export interface EmptyWords {
  readonly title: string
  readonly detail: string
  /** There is no task at all, in any tab. */
  readonly isFirst: boolean
}

export function emptyWords(tab: TabId, { open, done }: TaskCountsView): EmptyWords {
  const isFirst = open + done === 0
  const detail = isFirst
    ? 'Add a personal task here, or let the Tasker pull commitments from classified mail — with an owner and date only where the message gives one.'
    : 'Nothing in this group. The other tabs have the rest.'
  return { title: NOTHING[tab], detail, isFirst }
}
