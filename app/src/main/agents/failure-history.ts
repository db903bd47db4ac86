import type { AgentFailure } from '@tolvane/agents/pass/agent-failure.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { type AgentFailureMode, AgentFailureRepo } from '@tolvane/core/repos/agents/agent-failures.ts'
import type { Trigger } from './live-runs.ts'
import { type AgentName, QUEUE_AGENTS, type Work } from './queue-agents.ts'

/** How a pass was asked for. The retry of its failure asks in the same way. */
export interface RunRequest {
  readonly mode: AgentFailureMode
  readonly forceDraft: boolean
}

export interface RecordedPass extends RunRequest {
  readonly agent: AgentName
  /** The id of the route. */
  readonly provider: string
  readonly trigger: Trigger
}

export interface PassFailures {
  readonly failures: readonly AgentFailure[]
  readonly untouched: number
  /** The items that the pass got through, and those that a draft was written for. */
  readonly processedIds: readonly string[]
  readonly draftedIds: readonly string[]
}

/** The route turned the pass away before it began. */
export function recordProviderUnavailable(db: Db, pass: RecordedPass, work: Work): void {
  withoutThrowing(pass, ['provider_unavailable'], () => {
    const targetIds = outstandingOf(db, pass, work)
    new AgentFailureRepo(db).record({
      ...pass,
      category: 'provider_unavailable',
      targetIds,
      attempted: 0,
      untouched: targetIds.length,
    })
  })
}

/** Keeps what failed in the pass. One without a failure closes the incidents that it has made good. */
export function recordAgentResult(
  db: Db,
  pass: RecordedPass,
  { failures, untouched, processedIds, draftedIds }: PassFailures,
  requestedIds: readonly string[],
): void {
  const categories = failures.map(({ category }) => category)
  withoutThrowing(pass, categories, () => {
    const history = new AgentFailureRepo(db)
    if (failures.length === 0) {
      const isOpen = history.recent(100).some(({ agent, resolvedAt }) => agent === pass.agent && resolvedAt === null)
      if (isOpen) history.resolveEligible(pass.agent, pendingAgentIds(db, pass.agent), processedIds, { draftedIds })
      return
    }
    const outstanding = outstandingOf(db, pass, requestedIds)
    for (const { category, attempted, providerWide, targetIds } of failures) {
      // It ended the pass, so all that the pass was asked for waits for the route.
      const targets = providerWide ? [...new Set([...targetIds, ...outstanding])] : targetIds
      history.record({ ...pass, category, targetIds: targets, attempted, untouched })
    }
  })
}

/** The ids in the agent's queue, in its order. */
export function pendingAgentIds(db: Db, agent: AgentName, limit = -1): string[] {
  return QUEUE_AGENTS[agent].queue(db, limit).map(({ id }) => id)
}

/** What is left of the work: named items that somebody asked for wait until they are done, others while they are queued. */
export function outstandingOf(db: Db, { agent, mode }: Pick<RecordedPass, 'agent' | 'mode'>, work: Work): string[] {
  if (typeof work === 'number') return pendingAgentIds(db, agent, work)
  const ids = new Set(work)
  return mode === 'explicit' ? [...ids] : pendingAgentIds(db, agent).filter((id) => ids.has(id))
}

/** A pass is not failed by the record of its failures. An error's message could quote a mail, so it stays out of the log. */
function withoutThrowing({ agent }: RecordedPass, categories: readonly string[], record: () => void): void {
  try {
    record()
  } catch (error) {
    const type = error instanceof Error ? error.name : typeof error
    console.warn(`[${agent}] failure history not updated (${categories.join(', ') || 'none'}): ${type}`)
  }
}
