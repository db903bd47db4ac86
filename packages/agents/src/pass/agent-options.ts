import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import type { Profile } from '@tolvane/core/repos/settings/profile.ts'
import type { ProviderAdapter } from '@tolvane/providers/provider.ts'

/** What every agent with a queue is made of. It is made anew for each pass, with the settings of that moment. */
export interface AgentOptions {
  readonly db: Db
  readonly journal: Journal
  readonly provider: ProviderAdapter
  /** What the model is less sure of is not done. */
  readonly confidenceFloor?: number
  /** Items in one call. */
  readonly batchSize?: number
  readonly profile?: Profile
  readonly now?: () => Date
}

export const DEFAULT_CONFIDENCE_FLOOR = 0.7
