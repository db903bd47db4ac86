import type { AgentActivity } from '#shared/views/agents.ts'
import { liveSuffix } from '../../window/agent-runs/agent-run-text.ts'
import { useTicker } from '../../window/agent-runs/use-ticker.ts'
import { BulkBar } from '../BulkBar.tsx'
import './ProgressBar.css'

export interface ProgressBarProps {
  readonly note: string
  /** In ms of the clock. */
  readonly startedAt: number
  /** What the agent that does it is at. */
  readonly activity: AgentActivity | undefined
}

/** The note is read out; the time isn't, or it would be every second. */
export function ProgressBar({ note, startedAt, activity }: ProgressBarProps) {
  const now = useTicker(true)
  return (
    <BulkBar label="Action progress">
      <span className="row-menu-pulse" aria-hidden="true" />
      <span role="status">{note}</span>
      <span className="row-menu-progress__time" aria-hidden="true">
        {liveSuffix(activity, now - startedAt)}
      </span>
    </BulkBar>
  )
}
