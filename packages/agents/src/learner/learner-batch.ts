import { failureText } from '@tolvane/core/failure-text.ts'
import { costCents } from '@tolvane/providers/pricing.ts'
import type { BatchProviderAdapter, BatchRequest } from '@tolvane/providers/provider.ts'
import { ProviderError } from '@tolvane/providers/provider-errors.ts'
import type { LearnState, LearnStateStore } from './learn-state.ts'

/** The provider asks half for what may take a day. */
const BATCH_COST_FACTOR = 0.5

/**
 * Has all sent mail read in one batch. Each wait is long enough for the user to cancel or begin anew, so after each the
 * stored state is read again, and written only while it is still about this batch.
 */
export class LearnerBatch {
  readonly #store: LearnStateStore
  readonly #provider: BatchProviderAdapter
  /** Stores what the answers hold together with the state, and gives how much that was. */
  readonly #ingest: (answers: readonly unknown[], finish: (added: number) => void) => void
  #submitting: Promise<LearnState> | null = null
  #polling: Promise<LearnState> | null = null
  #isCancelled = false

  constructor(
    store: LearnStateStore,
    provider: BatchProviderAdapter,
    ingest: (answers: readonly unknown[], finish: (added: number) => void) => void,
  ) {
    this.#store = store
    this.#provider = provider
    this.#ingest = ingest
  }

  /** A second call while the first is out joins it: two batches would be paid for. */
  submit(requests: readonly BatchRequest[], messagesRead: number, submittedAt: string): Promise<LearnState> {
    this.#submitting ??= this.#submit(requests, messagesRead, submittedAt).finally(() => {
      this.#submitting = null
    })
    return this.#submitting
  }

  async #submit(requests: readonly BatchRequest[], messagesRead: number, submittedAt: string): Promise<LearnState> {
    this.#isCancelled = false
    try {
      const { batchId } = await this.#provider.submitBatch(requests)
      if (this.#isCancelled) {
        await this.#cancelAtProvider(batchId)
        return this.#store.read()
      }
      const state = { phase: 'submitted', batchId, requests: requests.length, submittedAt, messagesRead } as const
      return this.#store.save(state)
    } catch (error) {
      if (this.#isCancelled) return this.#store.read()
      return this.#store.save({ phase: 'failed', error: failureText(error) })
    }
  }

  /** Asks how far the batch is, and takes its results in once it has ended. */
  poll(batchId: string): Promise<LearnState> {
    this.#polling ??= this.#poll(batchId).finally(() => {
      this.#polling = null
    })
    return this.#polling
  }

  async #poll(batchId: string): Promise<LearnState> {
    const change = (changed: Partial<LearnState>) => {
      const state = this.#store.read()
      return state.batchId === batchId ? this.#store.save({ ...state, ...changed }) : state
    }
    try {
      const { ended, processing, succeeded, errored } = await this.#provider.batchStatus(batchId)
      if (!ended) return change({ phase: 'processing', processing, succeeded, errored })
      if (change({ phase: 'ingesting', succeeded, errored }).batchId !== batchId) return this.#store.read()
      const results = await this.#provider.batchResults(batchId)
      if (this.#store.read().batchId !== batchId) return this.#store.read()
      const cost = results.reduce((sum, { usage }) => sum + (costCents(this.#provider.model, usage) ?? 0), 0)
      const answers = results.filter(({ error }) => error === undefined).map(({ value }) => value)
      this.#ingest(answers, (entriesFound) => {
        change({ phase: 'done', processing: 0, entriesFound, costCents: cost * BATCH_COST_FACTOR })
      })
      return this.#store.read()
    } catch (error) {
      // The batch is paid for, and goes on without us. The next poll asks again.
      if (error instanceof ProviderError && error.transient) return this.#store.read()
      return change({ phase: 'failed', error: failureText(error) })
    }
  }

  async cancel(batchId: string | undefined): Promise<void> {
    this.#isCancelled = true
    if (batchId !== undefined) await this.#cancelAtProvider(batchId)
  }

  /** One that has ended can't be cancelled, which changes nothing for the user. */
  async #cancelAtProvider(batchId: string): Promise<void> {
    await this.#provider.cancelBatch(batchId).catch(() => {})
  }
}
