import type { AgentConfig } from '#shared/views/agents.ts'
import { EmptyView } from '../EmptyView.tsx'

export interface BoardProps {
  readonly agents: readonly AgentConfig[] | undefined
  readonly onRefresh: () => void
}

export function Board(_: BoardProps) {
  return (
    <EmptyView
      title="Board"
      nothing="The board is empty"
      detail="Conversations stand here by what they wait for: a decision, a reply, somebody else."
    />
  )
}
