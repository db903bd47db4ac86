import {
  LimitExhaustedError,
  ProviderError,
  SchemaViolationError,
  SignedOutError,
  TimeOutError,
} from '@tolvane/providers/provider-errors.ts'

export type AgentFailureCategory =
  'provider_unavailable' | 'provider_exit' | 'malformed_output' | 'quota' | 'incomplete_response' | 'item_error'

/** One failure of part of a pass. It never holds text of a mail. */
export interface AgentFailure {
  readonly category: AgentFailureCategory
  /** The threads it covers, or the Chaser's tasks. */
  readonly targetIds: readonly string[]
  readonly attempted: number
  /** It speaks for the whole route, so the pass ends on it. */
  readonly providerWide: boolean
  /** The next request may succeed. */
  readonly transient: boolean
  readonly message: string
}

const TRANSIENT_STOP = 2

const STOPPED_BY_STREAK =
  'The provider failed twice in a row, so the pass stopped. Every item not finished remains pending.'

export function agentFailure(error: unknown, targetIds: readonly string[]): AgentFailure {
  return { ...kindOf(error), targetIds, attempted: targetIds.length }
}

export function incompleteFailure(targetIds: readonly string[]): AgentFailure {
  return {
    category: 'incomplete_response',
    targetIds,
    attempted: targetIds.length,
    providerWide: false,
    transient: false,
    message: 'The provider omitted some items. They remain pending.',
  }
}

/** Counts the transient failures of a pass: two in a row mean that the route is down, not that it stumbled. */
export class TransientStreak {
  #failures = 0

  /** A call came back, whatever it held. */
  batchSucceeded(): void {
    this.#failures = 0
  }

  /** Gives the failure as the pass should record it. */
  batchFailed(failure: AgentFailure): AgentFailure {
    if (!failure.transient || failure.providerWide) return failure
    this.#failures++
    if (this.#failures < TRANSIENT_STOP) return failure
    return { ...failure, providerWide: true, message: STOPPED_BY_STREAK }
  }
}

/** Carries what a batch had committed past the failure that ended it. */
export class PartialBatchError<Outcome = unknown> extends Error {
  override readonly name = 'PartialBatchError'
  readonly outcomes: readonly Outcome[]
  /** Put to the model, and not among the failed. */
  readonly attemptedBeforeFailure: number
  readonly failedTargetIds: readonly string[]
  readonly reason: unknown

  constructor(
    reason: unknown,
    failedTargetIds: readonly string[],
    outcomes: readonly Outcome[] = [],
    attemptedBeforeFailure = outcomes.length,
  ) {
    super('A later batch group failed after earlier items were processed.', { cause: reason })
    this.reason = reason
    this.failedTargetIds = failedTargetIds
    this.outcomes = outcomes
    this.attemptedBeforeFailure = attemptedBeforeFailure
  }
}

function kindOf(error: unknown): Pick<AgentFailure, 'category' | 'providerWide' | 'transient' | 'message'> {
  if (error instanceof LimitExhaustedError) {
    return {
      category: 'quota',
      providerWide: true,
      transient: false,
      message: 'Provider usage is exhausted. Work already finished was kept; remaining items were not attempted.',
    }
  }
  if (error instanceof ProviderError) {
    return {
      category: categoryOf(error),
      providerWide: !error.transient,
      transient: error.transient,
      message: `${whatHappened(error)} The affected items remain pending.`,
    }
  }
  return {
    category: 'item_error',
    providerWide: false,
    transient: false,
    message: 'Processing failed for these items. They remain pending.',
  }
}

function whatHappened(error: ProviderError): string {
  if (error instanceof SchemaViolationError) return 'The provider returned an invalid structured response.'
  return error instanceof TimeOutError ? 'The provider did not answer in time.' : 'The provider request failed.'
}

function categoryOf(error: ProviderError): AgentFailureCategory {
  if (error instanceof SchemaViolationError) return 'malformed_output'
  // The next passes are turned away before they begin. It is one trouble, and the user hears of it once.
  return error instanceof SignedOutError ? 'provider_unavailable' : 'provider_exit'
}
