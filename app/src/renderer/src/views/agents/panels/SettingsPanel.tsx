import type { AgentStats } from '#shared/views/agents.ts'
import { Button } from '../../../components/Button.tsx'
import { formatWhen } from '../../../components/format-when.ts'
import type { Navigate } from '../../../window/view-ids.ts'
import type { AgentDestination } from '../agent-presentation.ts'
import { PanelCard } from './PanelCard.tsx'
import { ThresholdCard, type ThresholdCardProps } from './ThresholdCard.tsx'
import './SettingsPanel.css'

export interface SettingsPanelProps extends ThresholdCardProps {
  readonly figures: AgentStats
  readonly onNavigate: Navigate<AgentDestination>
}

export function SettingsPanel(props: SettingsPanelProps) {
  const { agent, config, figures } = props
  return (
    <div className="agent-panel__cards">
      <PanelCard title="What this agent does">
        <Terms all={{ 'Starts with': agent.startsWith, Creates: agent.creates, 'Safety boundary': agent.safeguard }} />
      </PanelCard>
      <RunModeCard {...props} />
      <ThresholdCard {...props} />
      <details className="agent-technical">
        <summary>Technical details</summary>
        <Terms
          all={{
            'Model route': figures.model,
            'Mail horizon': `Last ${config.reviewHorizonDays} days`,
            'Last active': figures.lastActiveAt ? formatWhen(figures.lastActiveAt) : 'Not run yet',
          }}
        />
      </details>
    </div>
  )
}

const MODES = [
  { auto: true, label: 'Automatic', about: 'Runs after new mail arrives and before the daily brief.' },
  { auto: false, label: 'Manual', about: 'Runs only when you ask from its work screen.' },
]

function RunModeCard({ agent, config, runners: { busy, updateConfig }, onNavigate }: SettingsPanelProps) {
  const { id, runsAutomatically } = config
  const { name, actionLabel, destination } = agent
  return (
    <PanelCard title="Run mode">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields */}
      <div className="run-modes" role="group" aria-label={`${name} run mode`}>
        {MODES.map(({ auto, label, about }) => (
          <button
            key={label}
            type="button"
            className="run-mode"
            aria-pressed={auto === runsAutomatically}
            aria-disabled={busy !== null}
            onClick={() => busy === null && updateConfig('run mode', () => window.tolvane.setAgentAuto(id, auto))}
          >
            <strong>{label}</strong>
            {about}
          </button>
        ))}
      </div>
      <div className="agent-panel__foot">
        <p>
          {runsAutomatically
            ? 'Automatic runs use the same rules and safety threshold as a manual run.'
            : `${name} is still available whenever you need it.`}
        </p>
        <Button onClick={() => onNavigate(destination)}>{actionLabel}</Button>
      </div>
    </PanelCard>
  )
}

function Terms({ all }: { readonly all: Readonly<Record<string, string>> }) {
  return (
    <dl className="agent-terms">
      {Object.entries(all).map(([term, value]) => (
        <div key={term}>
          <dt>{term}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}
