import type { StoreStatus } from '#shared/views/status.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { EmptyView } from '../EmptyView.tsx'

export interface AgentsProps {
  readonly status: StoreStatus | undefined
  readonly onRefresh: () => void
  readonly onNavigate: Navigate<'mail' | 'triage' | 'tasks' | 'log'>
}

export function Agents(_: AgentsProps) {
  return (
    <EmptyView
      title="Agents"
      nothing="No agent has worked yet"
      detail="Agents read new mail, sort it and draft replies. Nothing is sent without you."
    />
  )
}
