import type { CompletionResult, TokenUsage } from '@tolvane/providers/provider.ts'

/** How one item of a call was decided, where that differs from the call as a whole. */
export interface InferenceItemMeta {
  readonly decisionProvider: string
  readonly model: string
  readonly usage: TokenUsage
  readonly durationMs: number
  readonly enrichmentProvider?: string
  readonly enrichmentModel?: string
  readonly fallbackReason?: string
}

/** What came back for one or several items. Both maps go by the items' numbers, from 1. */
export interface InferenceResult extends CompletionResult {
  readonly itemMeta?: ReadonlyMap<number, InferenceItemMeta>
  /** Items without an entry in the answer, because their part of the work failed. */
  readonly failures?: ReadonlyMap<number, Error>
}
