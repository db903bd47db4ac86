/** The outside classification service as this process sees it. Nothing here holds the key or a word of mail. */
export interface JevStatus {
  /** `TOLVANE_JEV_URL` says where the service is. Without it nothing is sent. */
  readonly hasAddress: boolean
  /** A key is stored. */
  readonly configured: boolean
  /** The newest request succeeded with this key. */
  readonly verified: boolean
  /** The service refused the key: only a new key or a successful check ends this. */
  readonly suspended: boolean
  /** When requests may go on after a failure, in milliseconds since 1970. */
  readonly retryAt: number | null
  readonly problem: 'authentication' | 'unavailable' | 'invalid_response' | null
  /** The stored key could not be read at the start. */
  readonly storageError: boolean
  /** The stages that the service assists. */
  readonly review: boolean
  readonly sort: boolean
  readonly model: string
  /** All counters are of this run of the process. */
  readonly counters: {
    readonly requests: number
    readonly failures: number
    readonly inputTokens: number
    readonly outputTokens: number
    readonly durationMs: number
  }
  readonly reviewer: JevStageCounters
  readonly sorter: JevStageCounters
}

export type JevStage = 'review' | 'sort'

export interface JevStageCounters {
  readonly cliCalls: number
  /** Decided by the service and explained by the other model. */
  readonly enrichment: number
  /** Left to the other model. */
  readonly fallback: number
  /** Decided by the service alone. */
  readonly fast: number
}
