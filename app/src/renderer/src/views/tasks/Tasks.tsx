import { localDay } from '@tolvane/core/days.ts'
import { useMemo, useRef, useState } from 'react'
import type { StoreStatus } from '#shared/views/status.ts'
import type { TaskRowView } from '#shared/views/tasks.ts'
import { AgentRecovery } from '../../agents/AgentRecovery.tsx'
import { EmptyState } from '../../components/EmptyState.tsx'
import { Notice } from '../../components/notes/Notice.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useSteady } from '../../hooks/use-steady.ts'
import { useRowFocus } from '../../rows/use-row-focus.ts'
import { useSteadyRow } from '../../rows/use-steady-row.ts'
import { addTask } from '../../task-forms/add-task.ts'
import { type NewTask, NewTaskForm } from '../../task-forms/NewTaskForm.tsx'
import type { TaskRowTarget } from '../../tasks/row-menu/task-menu.ts'
import { useTaskRowMenu } from '../../tasks/row-menu/use-task-row-menu.tsx'
import { type TaskWorkspaceOptions, threadOf, useTaskWorkspace } from '../../tasks/workspace/use-task-workspace.tsx'
import { useTicker } from '../../window/agent-runs/use-ticker.ts'
import { useChangesElsewhere } from '../../window/changes-elsewhere.ts'
import { TaskFoot } from './TaskFoot.tsx'
import { TasksBar } from './TasksBar.tsx'
import { ReadMailButton, TasksHeader } from './TasksHeader.tsx'
import type { TaskRowActions } from './table/TaskRow.tsx'
import { TaskTable } from './table/TaskTable.tsx'
import { type EmptyWords, emptyWords, TAB_LABEL, type TabId } from './task-tabs.ts'
import { useTaskChanges } from './use-task-changes.ts'
import { type TaskList, useTaskList } from './use-task-list.ts'
import { type TaskRuns, useTaskRuns } from './use-task-runs.ts'
import '../../rows/steady-list.css'

export interface TasksProps
  extends Pick<TaskWorkspaceOptions, 'agents' | 'returnToTask' | 'onTaskReturned' | 'onAskVesk'> {
  readonly status: StoreStatus | undefined
  /** The tab that was asked for, if any. */
  readonly focus?: TabId | undefined
  /** Another number with each navigation: to ask for the same tab again opens it again. */
  readonly navigation?: number
  readonly onRefresh: () => void
}

/** What the user owes, and what others owe the user. */
export function Tasks({ status, focus, navigation, onRefresh, ...forWorkspace }: TasksProps) {
  const minute = useTicker(true, 60_000)
  const now = useMemo(() => new Date(minute), [minute])
  const { total, reversed } = status?.actionsToday ?? {}
  const elsewhere = useChangesElsewhere()
  const again = [localDay(now), total, reversed, elsewhere.count].join() // at midnight tasks become overdue
  const list = useTaskList(again, focus, navigation)
  const { tab, rows, counts } = list
  const changed = async () => {
    onRefresh()
    await list.refresh()
  }
  const changes = useTaskChanges(changed)
  const runs = useTaskRuns(changes.attempt, changed)

  const { open, openThread, overlays } = useTaskWorkspace({ ...forWorkspace, onChanged: changed })
  const menu = useTaskRowMenu({
    knownOwners: list.owners,
    selection: EMPTY_SELECTION,
    clearSelection: () => {},
    actionIdFor: (taskId) => rows?.find(({ id }) => id === taskId)?.actionId ?? null,
    onChanged: changed,
  })
  const openSource = (task: TaskRowView) => {
    const thread = threadOf(task)
    if (thread) openThread(thread)
  }
  const screen = useRef<HTMLDivElement>(null)
  useSteadyRow(screen, '.task-row')
  const bar = useRef<HTMLDivElement>(null)
  const rowIds = useMemo(() => rows?.map(({ id }) => id) ?? [], [rows])
  const rowFocus = useRowFocus(rowIds, {
    home: () => bar.current?.querySelector<HTMLElement>('[aria-pressed=true]'),
  })
  const on = useSteady<TaskRowActions>({
    row: rowFocus.row,
    open: ({ id }) => open(id),
    openSource,
    openMenu: (task, at) => menu.openFor(menuTarget(task), at, () => openSource(task)),
    complete: changes.complete,
    setOwner: changes.setOwner,
  })
  const [isAdding, setIsAdding] = useState(false)
  const add = async (task: NewTask) => {
    await addTask(task)
    setIsAdding(false)
    changed()
  }

  return (
    <>
      <div ref={screen} className="steady-list" {...useDoubleClicks()}>
        <TasksHeader meta={metaOf(list)} counts={counts} runs={runs} onNewTask={() => setIsAdding(true)} />
        <AgentRecovery agents={AGENTS} onChanged={changed} compact />
        {runs.notice && <Notice>{runs.notice}</Notice>}
        <TasksBar ref={bar} {...{ list, changes }} />
        {rows && counts && rows.length === 0 && <NoTasks {...emptyWords(tab, counts)} runs={runs} />}
        {rows && rows.length > 0 && (
          <>
            <TaskTable label={TAB_LABEL[tab]} {...{ rows, now, on }} />
            <TaskFoot {...list} />
          </>
        )}
      </div>
      {overlays}
      {menu.overlays}
      {isAdding && <NewTaskForm onSubmit={add} onClose={() => setIsAdding(false)} />}
    </>
  )
}

/** The list has no ticks: each command is for the row that it was asked for on. */
const EMPTY_SELECTION: ReadonlySet<string> = new Set()

const AGENTS = ['tasker', 'chaser']

function NoTasks({ title, detail, isFirst, runs }: EmptyWords & { readonly runs: TaskRuns }) {
  return <EmptyState title={title} detail={detail} action={isFirst && <ReadMailButton runs={runs} />} />
}

function metaOf({ rows, counts, failure }: TaskList): string {
  if (!rows) return failure ? 'could not load tasks' : 'loading'
  if (!counts?.open) return 'nothing open'
  return `${counts.open} open · ${counts.mine} yours, ${counts.delegated} delegated`
}

function menuTarget({ id, title, threadId, owner, dueAt, completedAt, actionId }: TaskRowView): TaskRowTarget {
  return { id, title, threadId, owner, dueAt, done: completedAt !== null, createdByActionId: actionId }
}
