import type { AgentConfig } from '#shared/views/agents.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import { EmptyView } from '../EmptyView.tsx'
import type { TriageTab } from './triage-tabs.ts'

export interface TriageProps {
  readonly status: StoreStatus | undefined
  readonly agents: readonly AgentConfig[] | undefined
  /** The tab that was asked for; undefined leaves the choice to the view. */
  readonly focus: TriageTab | undefined
  readonly onRefresh: () => void
}

export function Triage(_: TriageProps) {
  return (
    <EmptyView
      title="Triage queue"
      nothing="Nothing waits for you"
      detail="Conversations that need a decision or a reply gather here, the most urgent first."
    />
  )
}
