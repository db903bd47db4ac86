import type { AgentConfig } from '#shared/views/agents.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { EmptyView } from '../EmptyView.tsx'
import type { TasksProps } from '../tasks/Tasks.tsx'

export interface CalendarProps extends TasksProps {
  readonly agents: readonly AgentConfig[] | undefined
  readonly onNavigate: Navigate<'tasks' | 'triage'>
}

export function Calendar(_: CalendarProps) {
  return (
    <EmptyView
      title="Calendar"
      nothing="Nothing is planned"
      detail="Due tasks, follow-ups and the deadlines in your mail show here, day by day."
    />
  )
}
