import type { ProviderAdapter } from '@tolvane/providers/provider.ts'
import type { InferenceResult } from '../pass/inference.ts'
import type { RenderedThread } from '../thread/render-thread.ts'
import { buildSorterPrompt, renderSortingBatch, type SorterContext } from './sorter-prompt.ts'
import { SORT_BATCH_SCHEMA, SORT_SCHEMA } from './sorter-schema.ts'

export interface SorterInput {
  /** Numbered from 1 in this order. */
  readonly threads: readonly RenderedThread[]
  readonly context: SorterContext
  readonly confidenceFloor: number
  /** Exactly one thread, whose labels are the whole answer. */
  readonly single: boolean
}

/** Whoever files threads for the Sorter. */
export interface SorterInference {
  infer(input: SorterInput): Promise<InferenceResult>
}

/** One call to a model route. */
export class ProviderSorterInference implements SorterInference {
  readonly #provider: ProviderAdapter

  constructor(provider: ProviderAdapter) {
    this.#provider = provider
  }

  infer({ threads, context, single }: SorterInput): Promise<InferenceResult> {
    return this.#provider.complete({
      system: buildSorterPrompt(context),
      messages: [{ role: 'user', content: single ? threads[0].text : renderSortingBatch(threads) }],
      schema: single ? SORT_SCHEMA : SORT_BATCH_SCHEMA,
      schemaName: single ? 'sort_thread' : 'sort_threads',
      maxTokens: single ? 400 : 200 + 120 * threads.length,
      cachePrefix: true,
    })
  }
}
