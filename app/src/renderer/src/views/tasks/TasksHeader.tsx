import type { TaskCountsView } from '#shared/views/tasks.ts'
import { Button } from '../../components/Button.tsx'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import type { TaskRuns } from './use-task-runs.ts'

export interface TasksHeaderProps {
  readonly meta: string
  readonly counts: TaskCountsView | undefined
  readonly runs: TaskRuns
  readonly onNewTask: () => void
}

export function TasksHeader({ meta, counts, runs, onNewTask }: TasksHeaderProps) {
  const actions = (
    <>
      <Button onClick={onNewTask}>New task</Button>
      <Button
        disabled={runs.isChasing || !counts?.overdue}
        focusableWhenDisabled={runs.isChasing}
        title="Writes a follow-up for every delegated task whose date has passed. Nothing is sent."
        onClick={runs.chase}
      >
        {runs.isChasing ? 'Chasing…' : 'Chase overdue'}
      </Button>
      <ReadMailButton runs={runs} />
    </>
  )
  return <ViewHeader title="Tasks" meta={meta} actions={actions} />
}

export function ReadMailButton({ runs }: Pick<TasksHeaderProps, 'runs'>) {
  return (
    <Button tone="primary" disabled={runs.isReading} focusableWhenDisabled onClick={runs.readMail}>
      {runs.isReading ? 'Reading…' : 'Read mail for tasks'}
    </Button>
  )
}
