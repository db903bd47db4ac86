import type { ProviderAdapter } from '@tolvane/providers/provider.ts'
import type { InferenceResult } from '../pass/inference.ts'
import { todayLine } from '../prompt/today.ts'
import type { RenderedThread } from '../thread/render-thread.ts'
import type { Judgement } from './judgement.ts'
import { buildSystemPrompt, type ReviewerContext, renderBatch } from './reviewer-prompt.ts'
import { CLASSIFY_BATCH_SCHEMA, CLASSIFY_SCHEMA } from './reviewer-schema.ts'

export interface ReviewerInput {
  /** Numbered from 1 in this order. */
  readonly threads: readonly RenderedThread[]
  readonly context: ReviewerContext
  readonly now: Date
  readonly confidenceFloor: number
  /** Exactly one thread, whose judgement is the whole answer. */
  readonly single: boolean
  /** What is settled already for each thread, and must only be explained. Null: nothing is. */
  readonly decisions?: readonly (Judgement | null)[]
}

/** Whoever judges threads for the Reviewer. */
export interface ReviewerInference {
  infer(input: ReviewerInput): Promise<InferenceResult>
}

/** One call to a model route. */
export class ProviderReviewerInference implements ReviewerInference {
  readonly #provider: ProviderAdapter

  constructor(provider: ProviderAdapter) {
    this.#provider = provider
  }

  infer({ threads, context, now, single, decisions }: ReviewerInput): Promise<InferenceResult> {
    const system = buildSystemPrompt(context)
    const asked = single ? threads[0].text : renderBatch(threads)
    return this.#provider.complete({
      system: decisions ? `${system}\n${DECIDED}\n${JSON.stringify(decisions)}` : system,
      messages: [{ role: 'user', content: `${todayLine(now)}\n\n${asked}` }],
      schema: single ? CLASSIFY_SCHEMA : CLASSIFY_BATCH_SCHEMA,
      schemaName: single ? 'classify_thread' : 'classify_threads',
      maxTokens: single ? 1024 : 400 + 320 * threads.length,
      cachePrefix: true,
    })
  }
}

const DECIDED =
  'The decisions below are authoritative for the threads they are numbered for. Copy their decision fields, and supply only the concrete explanation (reasoning) and a supported reply_by. Threads whose decision is null need a full classification.'
