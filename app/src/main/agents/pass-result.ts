import type { AgentPassResult } from '@tolvane/agents/pass/agent-pass.ts'
import type { ReviewOutcome } from '#shared/views/agent-runs.ts'
import type { QueueAgent } from './queue-agents.ts'

/**
 * How a pass went, read alike for every agent: `reviewed` is how many items it got through, `held` how many of these it
 * chose not to act on.
 */
export type PassOutcome = ReviewOutcome

export interface PassResult<Item> {
  readonly outcome: PassOutcome
  /** How many labels, tasks, drafts or nudges came of it. */
  readonly made: number
  /** All items that it got through. The Chaser's are tasks. */
  readonly threads: readonly Item[]
}

/** A pass that didn't begin. */
export function refusal(error: string): PassResult<never> {
  const nothing = { reviewed: 0, held: 0, failed: 0, costCents: null, durationMs: 0, limitReached: false }
  return { outcome: { ...nothing, error }, made: 0, threads: [] }
}

export function toPassResult<Item>(
  { made, held }: Pick<QueueAgent<Item>, 'made' | 'held'>,
  { outcomes, ...pass }: AgentPassResult<Item>,
): PassResult<Item> {
  const { failed, attempted, untouched, failures, costCents, durationMs, limitReached } = pass
  // A spent usage limit is no fault: what was done is kept, and the next pass goes on from there.
  const error = failures.find(({ providerWide, category }) => providerWide && category !== 'quota')?.message
  const outcome = {
    reviewed: outcomes.length,
    held: sumOf(outcomes, held),
    ...{ failed, attempted, untouched, failures, costCents, durationMs, limitReached },
    ...(error && { error }),
  }
  return { outcome, made: sumOf(outcomes, made), threads: outcomes }
}

function sumOf<Item>(items: readonly Item[], count: (item: Item) => number): number {
  return items.reduce((sum, item) => sum + count(item), 0)
}
