import type { JevResult } from '@tolvane/providers/jev-client.ts'

/** What came of putting one thread to the classification service. */
export type HybridDecision<Value extends object = object> =
  /** `enrich`: the other model still has to say why, and by when. */
  | { readonly value: Value; readonly enrich: boolean; readonly result: JevResult }
  /** The other model decides. Without a result the service gave none. */
  | { readonly fallback: FallbackReason; readonly result?: JevResult }

/** As the journal keeps it. */
export type FallbackReason =
  | 'invalid_response'
  | 'uncertain'
  | 'notification_uncertain'
  | 'contradictory'
  | 'new_label'
  | 'label_limit'
  | 'jev_unavailable'

/** How many threads of a stage went which way. Whoever shows them hands in the record, and it is counted up in place. */
export interface HybridCounters {
  /** Decided by the service alone. */
  fast: number
  /** Decided by the service, explained by the other model. */
  enrichment: number
  /** Decided by the other model. */
  fallback: number
  /** Calls to the other model. */
  cliCalls: number
}

export function counters(): HybridCounters {
  return { fast: 0, enrichment: 0, fallback: 0, cliCalls: 0 }
}
