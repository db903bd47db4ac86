import { loggableError } from '@tolvane/core/failure-text.ts'
import { type PassOutcome, type PassResult, refusal } from './pass-result.ts'

/**
 * Why a drain ended. `clear`: nothing is left. `limit`: the usage is spent. `blocked`: a pass could not run, or a failure
 * ended it. `stalled`: a pass got through nothing, and so would the next. `exhausted`: after the last pass that it may
 * make there still was work.
 */
export type DrainStop = 'clear' | 'limit' | 'blocked' | 'stalled' | 'exhausted'

export interface DrainOptions<Item> {
  /** The items for the next pass, from the head of the queue. None: it is empty. */
  readonly next: () => readonly string[]
  readonly pass: (ids: readonly string[]) => Promise<PassResult<Item>>
  readonly maxPasses?: number
}

export interface DrainResult<Item> {
  readonly stop: DrainStop
  readonly passes: number
  readonly reviewed: number
  readonly made: number
  readonly held: number
  readonly failed: number
  /** Of all passes, also of the one that ended the drain. */
  readonly threads: readonly Item[]
  /** Why it was blocked, for the log. */
  readonly error?: string
}

/** Works through a whole queue, one pass after the other. */
export async function drainQueue<Item>({ next, pass, maxPasses = 40 }: DrainOptions<Item>): Promise<DrainResult<Item>> {
  const passes: PassResult<Item>[] = []
  let stop: DrainStop | null = null
  while (!stop && passes.length < maxPasses) {
    const ids = next()
    if (ids.length === 0) {
      stop = 'clear'
    } else {
      const result = await pass(ids).catch((error) => refusal(loggableError(error)))
      passes.push(result)
      stop = stopAfter(result.outcome)
    }
  }
  const sum = (count: (result: PassResult<Item>) => number) => passes.reduce((total, next) => total + count(next), 0)
  return {
    stop: stop ?? 'exhausted',
    passes: passes.length,
    reviewed: sum(({ outcome }) => outcome.reviewed),
    made: sum(({ made }) => made),
    held: sum(({ outcome }) => outcome.held),
    failed: sum(({ outcome }) => outcome.failed),
    threads: passes.flatMap(({ threads }) => threads),
    error: passes.at(-1)?.outcome.error,
  }
}

function stopAfter({ error, limitReached, reviewed }: PassOutcome): DrainStop | null {
  if (error) return 'blocked'
  if (limitReached) return 'limit'
  return reviewed === 0 ? 'stalled' : null
}
