import type { AgentConfig, Autonomy, AutonomyAvailability } from '#shared/views/agents.ts'
import { useProblem } from '../hooks/use-problem.ts'
import { LABELS, ORDER } from './autonomy.ts'
import './AutonomyChips.css'

export interface AutonomyChipsProps {
  readonly agent: Pick<AgentConfig, 'autonomy'>
  readonly availability: AutonomyAvailability
  /** Also for the level that the agent has. The pressed chip moves once the agent comes back with another level. */
  readonly onChange: (level: Autonomy) => unknown
  /** Off where the reasons stand once for a whole list of agents. */
  readonly showUnavailableReason?: boolean
}

/** How far one agent may go, and the other levels to choose from. */
export function AutonomyChips({ agent, availability, onChange, showUnavailableReason = true }: AutonomyChipsProps) {
  const { message, attempt } = useProblem()
  const { unavailable } = availability
  return (
    <div className="autonomy-chips">
      <div className="autonomy-chips__row">
        {ORDER.map((level) => (
          <button
            key={level}
            type="button"
            className="autonomy-chip"
            aria-pressed={level === agent.autonomy}
            disabled={unavailable[level] !== undefined}
            title={unavailable[level]}
            onClick={() => attempt(async () => onChange(level))}
          >
            {LABELS[level]}
          </button>
        ))}
      </div>
      {showUnavailableReason &&
        Object.entries(unavailable).map(([level, reason]) => (
          <p key={level} className="autonomy-chips__reason">
            {reason}
          </p>
        ))}
      {message && (
        <p className="autonomy-chips__failure" role="alert">
          {message}
        </p>
      )}
    </div>
  )
}
