import type { ReactNode } from 'react'
import type { AgentConfig, Autonomy, AutonomyAvailability } from '#shared/views/agents.ts'
import { AutonomyChips } from '../../../agents/AutonomyChips.tsx'
import { AutonomyGuide } from '../../../agents/AutonomyGuide.tsx'
import { Button } from '../../../components/Button.tsx'
import { Step } from '../Step.tsx'
import type { SetupProgress } from '../setup-progress.ts'
import './AutonomyStep.css'

export interface AutonomyStepProps {
  readonly progress: SetupProgress
  readonly agents: readonly AgentConfig[] | undefined
  readonly availability: AutonomyAvailability | undefined
  readonly isReviewed: boolean
  readonly problem: ReactNode
  readonly onChange: (agentId: string, level: Autonomy) => void
  readonly onConfirm: () => void
}

export function AutonomyStep(props: AutonomyStepProps) {
  const { progress, agents, availability, isReviewed, problem } = props
  const { autonomyAvailable } = progress
  return (
    <Step
      number={5}
      state={progress.steps.autonomy}
      title={autonomyAvailable && isReviewed ? 'Agent limits reviewed' : 'Review how far agents can go'}
      detail={
        autonomyAvailable
          ? 'Choose a limit for each agent, then explicitly confirm the set below. Anything under its confidence threshold is held for you.'
          : 'Finish the steps above first. No setup is complete until you review and confirm every agent’s limit.'
      }
      problem={problem}
      stacked
      action={
        autonomyAvailable &&
        agents &&
        availability && <AgentLimits {...props} agents={agents} availability={availability} />
      }
    />
  )
}

interface AgentLimitsProps extends Pick<AutonomyStepProps, 'isReviewed' | 'onChange' | 'onConfirm'> {
  readonly agents: readonly AgentConfig[]
  readonly availability: AutonomyAvailability
}

function AgentLimits({ agents, availability, isReviewed, onChange, onConfirm }: AgentLimitsProps) {
  return (
    <div className="agent-limits">
      <AutonomyGuide availability={availability} />
      <ul>
        {agents.map((agent) => (
          <li key={agent.id} className="agent-limits__agent" aria-label={agent.name}>
            <div className="agent-limits__text">
              <h3 className="agent-limits__name">{agent.name}</h3>
              {agent.tagline && <p className="agent-limits__tagline">{agent.tagline}</p>}
              <p className="agent-limits__floor">Under {Math.round(agent.confidenceFloor * 100)}% → held for you</p>
            </div>
            <AutonomyChips
              agent={agent}
              availability={availability}
              showUnavailableReason={false}
              onChange={(level) => onChange(agent.id, level)}
            />
          </li>
        ))}
      </ul>
      <footer className="agent-limits__review">
        {isReviewed ? (
          <p role="status">Reviewed. Change any limit to require a new review.</p>
        ) : (
          <Button tone="primary" disabled={agents.length === 0} onClick={onConfirm}>
            I reviewed these limits
          </Button>
        )}
      </footer>
    </div>
  )
}
