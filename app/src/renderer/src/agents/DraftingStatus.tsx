import type { AgentPhase } from '#shared/views/agents.ts'
import { elapsed } from '../window/agent-runs/agent-run-text.ts'
import { useAgentActivity } from '../window/agent-runs/use-agent-activity.ts'
import { useTicker } from '../window/agent-runs/use-ticker.ts'
import { type DraftingOutcome, defaultMessage, type MailAgent, workingMessage } from './drafting-words.ts'
import './DraftingStatus.css'

export type DraftingState = 'working' | DraftingOutcome

export interface DraftingStatusProps {
  readonly state: DraftingState
  /** On the clock of `Date.now`. Without it no time is shown. */
  readonly startedAt?: number
  /** How it ended. While it works, the agent's run says where it is. */
  readonly message?: string
  /** One line, for places whose height must not change. */
  readonly compact?: boolean
  readonly agent?: MailAgent
}

const STEPS = ['Read thread', 'Compose', 'Save draft']
const STEP_OF: Readonly<Record<AgentPhase, number>> = { reading: 0, thinking: 1, saving: 2, finished: 2 }
const MARKS: Readonly<Record<DraftingState, string>> = { working: '', success: '✓', neutral: '–', error: '!' }

/**
 * An agent's work on one thread that the user waits for, and then how it ended. It says what is known and guesses nothing:
 * nobody can tell how much of a reply is written.
 */
export function DraftingStatus(props: DraftingStatusProps) {
  const { state, startedAt, message, compact = false, agent = 'drafter' } = props
  const isWorking = state === 'working'
  const phase = useAgentActivity(isWorking ? agent : undefined)?.phase
  const now = useTicker(isWorking && startedAt !== undefined)
  const headline = isWorking ? workingMessage(agent, phase) : message || defaultMessage(state, agent)
  return (
    <div className="drafting-status" data-state={state} data-compact={compact || undefined}>
      <span className="drafting-status__mark" aria-hidden="true">
        {MARKS[state]}
      </span>
      <span
        className="drafting-status__headline"
        role={state === 'error' ? 'alert' : 'status'}
        title={compact ? headline : undefined}
      >
        {headline}
      </span>
      {isWorking && startedAt !== undefined && (
        <span className="drafting-status__elapsed" aria-hidden="true">
          {elapsed(now - startedAt)}
        </span>
      )}
      {isWorking && !compact && <Steps current={phase ? STEP_OF[phase] : 0} />}
    </div>
  )
}

function Steps({ current }: { readonly current: number }) {
  return (
    <ol className="drafting-status__steps" aria-hidden="true">
      {STEPS.map((step, index) => (
        <li key={step} data-step={index < current ? 'complete' : index === current ? 'current' : 'pending'}>
          {step}
        </li>
      ))}
    </ol>
  )
}
