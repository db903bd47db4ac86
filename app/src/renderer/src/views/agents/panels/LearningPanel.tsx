import type { AgentStats } from '#shared/views/agents.ts'
import type { RuleItem } from '#shared/views/memory.ts'
import type { AgentPresentation } from '../agent-presentation.ts'
import { agreementHeadline, agreementNote } from '../agent-words.ts'
import type { AgentRunners } from '../use-agent-details.ts'
import { PanelCard } from './PanelCard.tsx'
import { SharedRules } from './SharedRules.tsx'
import './LearningPanel.css'

export interface LearningPanelProps {
  readonly agent: AgentPresentation
  readonly figures: AgentStats
  readonly rules: readonly RuleItem[]
  /** What has been typed of the next one. */
  readonly newRule: string
  readonly onTypeRule: (text: string) => void
  readonly runners: AgentRunners
}

export function LearningPanel({ agent, figures, rules, newRule, onTypeRule, runners }: LearningPanelProps) {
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
      <SharedRules rules={rules} newRule={newRule} onTypeRule={onTypeRule} runners={runners} />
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
