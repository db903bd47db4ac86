/** One model use. The order is the one in which routes are listed. */
export const STAGES = ['review', 'sort', 'task', 'chase', 'brief', 'draft', 'learn', 'chat'] as const
export type Stage = (typeof STAGES)[number]

/** One way to a model, whatever stands behind it: an API with a bill, or a subscription's command-line agent. */
export interface ProviderAdapter {
  /** `anthropic-api`, `codex-cli` or `claude-cli`: names the route in errors, results and log lines. */
  readonly id: string
  readonly kind: 'api' | 'cli'
  readonly model: string
  /** Never fails: what is wrong is the report's reason. */
  available(): Promise<AvailabilityReport>
  /** Fails with a `ProviderError`, or with the fault itself when a process or file could not be started or written. */
  complete(request: CompletionRequest): Promise<CompletionResult>
}

/** A route that also takes many requests at once, to be fetched later at half the price. */
export interface BatchProviderAdapter extends ProviderAdapter {
  submitBatch(requests: readonly BatchRequest[]): Promise<BatchStatus>
  batchStatus(batchId: string): Promise<BatchStatus>
  /** Only once the batch has ended. */
  batchResults(batchId: string): Promise<BatchResult[]>
  cancelBatch(batchId: string): Promise<void>
}

export function supportsBatch(adapter: ProviderAdapter): adapter is BatchProviderAdapter {
  return 'submitBatch' in adapter
}

export interface AvailabilityReport {
  readonly available: boolean
  /** Why not, as a whole sentence that the screens show unchanged. */
  readonly reason?: string
  /** A short status of an available route. */
  readonly detail?: string
}

export type JsonSchema = Readonly<Record<string, unknown>>

export interface CompletionRequest {
  readonly system: string
  readonly messages: readonly { readonly role: 'user' | 'assistant'; readonly content: string }[]
  /** The shape of the answer. Absent: plain prose. */
  readonly schema?: JsonSchema
  readonly schemaName?: string
  readonly maxTokens?: number
  readonly timeoutMs?: number
  /** Ask for the system text to be cached, where the route can. */
  readonly cachePrefix?: boolean
}

export interface CompletionResult {
  /** With a schema the parsed answer, not yet checked against it; without one `{ text }`. */
  readonly value: unknown
  readonly text: string
  readonly usage: TokenUsage
  /** Not rounded. Null: the route or the model has no price. */
  readonly costCents: number | null
  readonly provider: string
  readonly model: string
  readonly durationMs: number
}

export interface TokenUsage {
  readonly inputTokens: number
  readonly outputTokens: number
  readonly cacheReadTokens: number
  readonly cacheWriteTokens: number
}

export const NO_USAGE: TokenUsage = { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0, cacheWriteTokens: 0 }

export interface BatchRequest {
  /** Unique within the batch. */
  readonly customId: string
  /** A batch item is never cached and has no time limit of its own. */
  readonly request: CompletionRequest
}

export interface BatchStatus {
  readonly batchId: string
  readonly processing: number
  readonly succeeded: number
  /** Failed, expired and cancelled items together. */
  readonly errored: number
  readonly ended: boolean
}

export interface BatchResult {
  readonly customId: string
  /** Absent for an item that failed. */
  readonly value?: unknown
  readonly usage: TokenUsage
  /** `errored`, `canceled` or `expired`; absent for an item that succeeded. An answer that was cut off is `errored`. */
  readonly error?: string
}
