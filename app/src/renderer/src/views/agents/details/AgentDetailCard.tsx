import { useId, useState } from 'react'
import type { AgentConfig, AgentStats } from '#shared/views/agents.ts'
import type { Navigate } from '../../../window/view-ids.ts'
import { AGENT_PRESENTATION, type AgentDestination, type AgentId, PIPELINE_STEPS } from '../agent-presentation.ts'
import { agentStateColor, agentStateLabel } from '../agent-words.ts'
import { DotChip } from '../DotChip.tsx'
import { ActivityPanel } from '../panels/ActivityPanel.tsx'
import { LearningPanel } from '../panels/LearningPanel.tsx'
import { SettingsPanel } from '../panels/SettingsPanel.tsx'
import type { AgentDetails, AgentRunners } from '../use-agent-details.ts'
import { AgentMetrics } from './AgentMetrics.tsx'
import { type AgentTab, AgentTabs } from './AgentTabs.tsx'
import '../panels/panels.css'
import './AgentDetailCard.css'

export interface AgentDetailCardProps {
  readonly agentId: AgentId
  readonly config: AgentConfig
  readonly figures: AgentStats
  readonly details: AgentDetails
  readonly runners: AgentRunners
  readonly onNavigate: Navigate<AgentDestination>
}

/** Everything about one agent. What the user has begun here stays while they look at another. */
export function AgentDetailCard({ agentId, config, figures, details, runners, onNavigate }: AgentDetailCardProps) {
  const agent = AGENT_PRESENTATION[agentId]
  const { name, step, tagline } = agent
  const [tab, setTab] = useState<AgentTab>('activity')
  const [newRule, setNewRule] = useState('')
  const [choice, setChoice] = useState({ config, floor: config.confidenceFloor })
  if (choice.config !== config) setChoice({ config, floor: config.confidenceFloor }) // of another agent, or stored since
  const id = useId()
  return (
    <section className="agent-detail" aria-labelledby={`${id}-name`}>
      <header className="agent-detail__head">
        <div>
          <p className="agent-detail__step">
            {step <= PIPELINE_STEPS ? `Step ${step} of ${PIPELINE_STEPS}` : 'Not a step — it answers you'}
          </p>
          <h2 id={`${id}-name`}>{name}</h2>
          <p className="agent-detail__tagline">{tagline}</p>
        </div>
        <DotChip color={agentStateColor(config)}>{agentStateLabel(config)}</DotChip>
      </header>
      <AgentMetrics agent={agent} figures={figures} />
      <AgentTabs id={id} label={`${name} details`} active={tab} onSelect={setTab} />
      <div className="agent-detail__panel" role="tabpanel" id={`${id}-panel`} aria-labelledby={`${id}-${tab}`}>
        {tab === 'activity' && (
          <ActivityPanel
            key={agentId}
            agent={agent}
            agentId={agentId}
            actions={details.actions}
            runners={runners}
            onNavigate={onNavigate}
          />
        )}
        {tab === 'learning' && (
          <LearningPanel
            agent={agent}
            figures={figures}
            rules={details.rules}
            newRule={newRule}
            onTypeRule={setNewRule}
            runners={runners}
          />
        )}
        {tab === 'settings' && (
          <SettingsPanel
            agent={agent}
            config={config}
            figures={figures}
            floor={choice.floor}
            onChooseFloor={(floor) => setChoice({ config, floor })}
            runners={runners}
            onNavigate={onNavigate}
          />
        )}
      </div>
    </section>
  )
}
