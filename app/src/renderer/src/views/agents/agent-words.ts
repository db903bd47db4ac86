/*
 * Turns an agent's settings and figures into the short texts and the colour that the view shows.
 * The functions are pure and keep nothing between calls. Most of them are a chain of cases in
 * which the first that applies wins, so the order of the checks is part of the result.
 */
import { color } from '@tolvane/ui/color.ts'
import type { ActivityItem } from '#shared/views/activity.ts'
import type { AgentConfig, AgentStats } from '#shared/views/agents.ts'
import { formatWhen } from '../../components/format-when.ts'
import type { AgentPresentation } from './agent-presentation.ts'

/** With fewer verdicts a percentage would say more than is known. */
const MIN_JUDGED_FOR_RATE = 5

type RunState = Pick<AgentConfig, 'enabled' | 'runsAutomatically'>

export function agentStateLabel({ enabled, runsAutomatically }: RunState): string {
  // Comes first, since an agent that is off may still have `runsAutomatically` set.
  if (!enabled) return 'Off'
  return runsAutomatically ? 'Automatic' : 'Manual'
}

/**
 * Has the same cases in the same order as `agentStateLabel`, so that colour and label agree.
 */
export function agentStateColor({ enabled, runsAutomatically }: RunState): string {
  if (!enabled) return color.decision
  return runsAutomatically ? color.ok : color.waiting
}

type Agreement = Pick<AgentStats, 'agreementRate' | 'judged'>

export function agreementHeadline({ agreementRate, judged }: Agreement): string {
  // Without this check null would count as 0 in the product below and read “0/0”.
  if (agreementRate === null) return '—'
  // Wins the tally back from the rate: 0.5 of 4 verdicts gives “2/4”. Rounding removes what the
  // division left over.
  if (judged < MIN_JUDGED_FOR_RATE) return `${Math.round(agreementRate * judged)}/${judged}`
  return percent(agreementRate)
}

export function agreementNote({ agreementRate, judged }: Agreement): string {
  if (agreementRate === null) return 'No feedback yet'
  return judged < MIN_JUDGED_FOR_RATE ? 'Too few verdicts to rate' : `${judged.toLocaleString()} judged in 30 days`
}

/** Of a fraction. */
export function percent(fraction: number): string {
  // Whole per cents, so 0.996 already reads “100%”.
  return `${Math.round(fraction * 100)}%`
}

/** What matters most about an agent now. */
export function agentCardSummary(
  figures: AgentStats | undefined,
  { queueLabel, processedLabel }: Pick<AgentPresentation, 'queueLabel' | 'processedLabel'>,
): string {
  if (!figures) return 'Loading activity…'
  const { outstanding, processedToday, lastActiveAt } = figures
  // Waiting work outranks what was done today, and that outranks the time of the last run.
  if (outstanding > 0) return `${outstanding.toLocaleString()} ${queueLabel.toLowerCase()}`
  if (processedToday > 0) return `${processedToday.toLocaleString()} ${processedLabel.toLowerCase()} today`
  return lastActiveAt ? `Last active ${formatWhen(lastActiveAt)}` : 'Not run yet'
}

export function recentActionsForAgent(
  actions: readonly ActivityItem[],
  agentId: string,
  limit = 12,
): readonly ActivityItem[] {
  // Filters before it cuts, so other agents' actions don't use up the limit. The order stays that
  // of `actions`.
  return actions.filter(({ agent }) => agent === agentId).slice(0, limit)
}
