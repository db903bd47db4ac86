import type { AgentStats } from '#shared/views/agents.ts'
import type { AgentPresentation } from '../agent-presentation.ts'
import { agreementHeadline, agreementNote } from '../agent-words.ts'
import { PanelCard } from './PanelCard.tsx'
import { SharedRules, type SharedRulesProps } from './SharedRules.tsx'
import './LearningPanel.css'

export interface LearningPanelProps extends SharedRulesProps {
  readonly agent: AgentPresentation
  readonly figures: AgentStats
}

export function LearningPanel({ agent, figures, ...forRules }: LearningPanelProps) {
  return (
    <div className="agent-panel__cards">
      <PanelCard title="Measured trust">
        <div className="agent-trust">
          <span className="agent-trust__headline">{agreementHeadline(figures)}</span>
          <p>
            <strong>{agreementNote(figures)}</strong>
            Only actions you judge count. Silence is never treated as approval.
          </p>
        </div>
      </PanelCard>
      <PanelCard title={`Where ${agent.name} needs work`}>
        <Disagreements all={figures.disagreements} />
      </PanelCard>
      <SharedRules {...forRules} />
    </div>
  )
}

function Disagreements({ all }: { readonly all: AgentStats['disagreements'] }) {
  if (all.length === 0) {
    return (
      <p>
        <strong>No corrections yet</strong>
        Actions you mark Wrong will collect here so patterns are easy to spot.
      </p>
    )
  }
  return (
    <ul className="agent-disagreements">
      {all.map(({ summary, ruleWritten }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two can say the same, and they have nothing else
        <li key={place}>
          <span className="selectable" dir="auto">
            {summary}
          </span>
          <span className="agent-panel__aside">You marked this wrong{ruleWritten && ' · shared rule written'}</span>
        </li>
      ))}
    </ul>
  )
}
