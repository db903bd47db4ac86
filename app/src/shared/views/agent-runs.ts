import type { IsoTime } from './values.ts'

/** How every pass of an agent ends. */
interface PassResult {
  readonly failed: number
  /** Sent to the model, failed ones included. */
  readonly attempted?: number
  /** Never tried, because the pass stopped early. */
  readonly untouched?: number
  readonly failures?: readonly AgentFailureView[]
  readonly costCents: number | null
  readonly durationMs: number
  /** Why the pass did not run, or not to its end. */
  readonly error?: string
  /** The subscription's usage is spent. No error: the next pass goes on where this one stopped. */
  readonly limitReached: boolean
}

export interface ReviewOutcome extends PassResult {
  readonly reviewed: number
  /** Left to the user. */
  readonly held: number
}

export interface SorterOutcome extends PassResult {
  readonly scanned: number
  readonly routed: number
  readonly unlabelled: number
}

export interface TaskerOutcome extends PassResult {
  readonly scanned: number
  readonly created: number
  readonly declined: number
  /** The titles of tasks that were there already. Only for a thread that the user has asked about. */
  readonly standing?: readonly string[]
}

export interface DrafterOutcome extends PassResult {
  readonly scanned: number
  readonly drafted: number
  readonly skipped: number
}

export interface ChaserOutcome extends PassResult {
  readonly scanned: number
  readonly nudged: number
  readonly skipped: number
}

export type AgentFailureCategory =
  'provider_unavailable' | 'provider_exit' | 'malformed_output' | 'quota' | 'incomplete_response' | 'item_error'

/** Says what went wrong without a word of the mail or of the provider. */
export interface AgentFailureView {
  readonly category: AgentFailureCategory
  readonly targetIds: readonly string[]
  readonly attempted: number
  /** The route failed, not one item. */
  readonly providerWide: boolean
  /** The next request may well succeed. */
  readonly transient: boolean
  readonly message: string
}

export interface AgentFailureIncidentView {
  readonly id: string
  readonly agent: string
  readonly trigger: 'you' | 'background'
  /** The pass took its items from the agent's queue, or was asked for named ones. */
  readonly mode: 'queue' | 'explicit'
  /** The Drafter was told to write even where it would not. */
  readonly forceDraft: boolean
  readonly provider: string
  readonly category: AgentFailureCategory
  readonly targetIds: readonly string[]
  readonly attempted: number
  readonly untouched: number
  readonly occurrences: number
  readonly firstAt: IsoTime
  readonly lastAt: IsoTime
  readonly resolvedAt: IsoTime | null
}

export interface RetryOutcomeView {
  readonly completed: number
  readonly failed: number
  readonly untouched: number
  readonly error?: string
  /** What the retry could not repeat. */
  readonly note?: string
}
