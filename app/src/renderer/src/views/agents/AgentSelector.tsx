/*
 * Draws one agent as a button that stays pressed while the agent is selected. The fixed words come
 * from `AGENT_PRESENTATION`, the changing ones from settings and figures, which may arrive
 * separately: either can be undefined while the other is already shown.
 */
import type { AgentConfig, AgentStats } from '#shared/views/agents.ts'
import { AGENT_PRESENTATION, type AgentId } from './agent-presentation.ts'
import { agentCardSummary, agentStateLabel } from './agent-words.ts'
import './AgentSelector.css'

export interface AgentSelectorProps {
  readonly id: AgentId
  /** Undefined until they have been read. */
  readonly config: AgentConfig | undefined
  /**
   * Undefined makes the summary read “Loading activity…”.
   */
  readonly figures: AgentStats | undefined
  /**
   * Reaches assistive technology as `aria-pressed`.
   */
  readonly isSelected: boolean
  readonly onSelect: () => void
}

export function AgentSelector({ id, config, figures, isSelected, onSelect }: AgentSelectorProps) {
  const agent = AGENT_PRESENTATION[id]
  return (
    <button type="button" className="agent-selector" aria-pressed={isSelected} onClick={onSelect}>
      <span className="agent-selector__head">
        <span className="agent-selector__step">{agent.step}</span>
        <span className="agent-selector__state">{config ? agentStateLabel(config) : 'Loading'}</span>
      </span>
      <span className="agent-selector__name">{agent.name}</span>
      <span className="agent-selector__tagline">{agent.tagline}</span>
      <span className="agent-selector__summary">{agentCardSummary(figures, agent)}</span>
    </button>
  )
}
