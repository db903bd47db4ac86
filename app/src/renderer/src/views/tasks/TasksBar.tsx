import type { RefObject } from 'react'
import { Button } from '../../components/Button.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { TaskUndoBar } from '../../tasks/TaskUndoBar.tsx'
import { TAB_LABEL, TASK_TABS } from './task-tabs.ts'
import type { TaskChanges } from './use-task-changes.ts'
import type { TaskList } from './use-task-list.ts'
import './TasksBar.css'

export interface TasksBarProps {
  readonly ref: RefObject<HTMLDivElement | null>
  readonly list: TaskList
  readonly changes: TaskChanges
}

const ABOUT = 'email tasks show their source · personal tasks say so · nothing is sent from anywhere'

/** The tabs, and what is said of the last change. */
export function TasksBar({ ref, list, changes }: TasksBarProps) {
  const { tab, counts, choose, refresh } = list
  const { undoBar, undo, dropFailure } = changes
  const failure = changes.failure || list.failure
  const retry = () => {
    dropFailure()
    refresh()
  }
  return (
    <div ref={ref} className="tasks-bar">
      <Tabs
        tabs={TASK_TABS.map((id) => ({ id, label: TAB_LABEL[id], count: counts?.[id] }))}
        active={tab}
        note={undoBar.offered ? undefined : ABOUT}
        onSelect={choose}
      />
      <TaskUndoBar {...undoBar} onUndo={undo} />
      {failure && (
        <ErrorNote>
          {failure}
          <Button onClick={retry}>Retry loading Tasks</Button>
        </ErrorNote>
      )}
    </div>
  )
}
