/*
 * Draws the agents as a list of cards and reports which one is clicked. It keeps no state: the
 * parent hands in the selected id and gets the new one back through `onSelect`, so the marked card
 * changes only when the parent passes another id. The cards follow `AGENT_IDS`, whatever order the
 * settings arrive in, since each card looks up its settings and figures by id.
 */
import type { AgentConfig, AgentStats } from '#shared/views/agents.ts'
import { SectionLabel } from '../../components/SectionLabel.tsx'
import { AgentSelector } from './AgentSelector.tsx'
import { AGENT_IDS, type AgentId } from './agent-presentation.ts'
import './AgentFlow.css'

export interface AgentFlowProps {
  /**
   * Undefined is fine here, and so is a list that lacks an agent: its card then reads “Loading”.
   */
  readonly settings: readonly AgentConfig[] | undefined
  readonly figures: ReadonlyMap<string, AgentStats> | undefined
  readonly selected: AgentId
  readonly onSelect: (id: AgentId) => void
}

/** The agents in the order in which they work, to choose one from. */
export function AgentFlow({ settings, figures, selected, onSelect }: AgentFlowProps) {
  return (
    <section className="agent-flow">
      <header className="agent-flow__head">
        <div>
          <SectionLabel>How work moves</SectionLabel>
          <p>
            Automatic work moves through five focused steps in this order, and Vesk answers when you ask. Select one to
            inspect its work and settings.
          </p>
        </div>
        <p className="agent-flow__promise">Every output stays local and reviewable.</p>
      </header>
      <ul className="agent-flow__steps" aria-label="Agent workflow">
        {AGENT_IDS.map((id) => (
          <li key={id}>
            <AgentSelector
              id={id}
              config={settings?.find((config) => config.id === id)}
              figures={figures?.get(id)}
              isSelected={id === selected}
              onSelect={() => onSelect(id)}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}
