import type { AgentConfig } from '#shared/views/agents.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { EmptyView } from '../EmptyView.tsx'

export interface BriefProps {
  readonly status: StoreStatus | undefined
  readonly agents: readonly AgentConfig[] | undefined
  readonly onNavigate: Navigate<'triage' | 'drafts' | 'settings'>
}

export function Brief(_: BriefProps) {
  return (
    <EmptyView
      title="Daily brief"
      nothing="No brief today"
      detail="Every morning you read here what has come in and what waits for you."
    />
  )
}
