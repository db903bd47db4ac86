import { failureText, loggableError } from '@tolvane/core/failure-text.ts'
import type { SentMessage } from '@tolvane/core/repos/mail/mail.ts'
import { agentFailure, TransientStreak } from '../pass/agent-failure.ts'
import type { LearnState, LearnStateStore } from './learn-state.ts'

export interface WalkSteps {
  /** So many messages of the run, from the cursor on. */
  readonly read: (before: string, cursor: number, limit: number) => SentMessage[]
  /** Asks the model about them, and stores what it finds. Gives how much that was. */
  readonly learnFrom: (messages: readonly SentMessage[]) => Promise<number>
  /** The application has not quit. */
  readonly isOpen: () => boolean
}

/**
 * Reads sent mail one call after the other, for a route that takes no batches. A cancel, a pause and a new run only write
 * the stored state: the walk looks there after each call, and writes nothing over a run that is no longer its own.
 */
export class LearnerWalk {
  readonly #store: LearnStateStore
  readonly #steps: WalkSteps
  readonly #chunkSize: number
  #isWalking = false

  constructor(store: LearnStateStore, chunkSize: number, steps: WalkSteps) {
    this.#store = store
    this.#chunkSize = chunkSize
    this.#steps = steps
  }

  /** Goes on from the stored state. While it walks already, this does nothing. */
  begin(): void {
    if (this.#isWalking) return
    this.#isWalking = true
    this.#walk()
      .catch((error: unknown) => this.#fail(error))
      .finally(() => {
        this.#isWalking = false
      })
  }

  async #walk(): Promise<void> {
    const streak = new TransientStreak()
    for (let state = this.#store.read(); isWalk(state); state = this.#store.read()) {
      const { before, total = 0, cursor = 0 } = state
      const messages = this.#steps.read(before, cursor, Math.min(this.#chunkSize, total - cursor))
      if (messages.length === 0) {
        const { error: _, ...finished } = state
        this.#store.save({ ...finished, phase: 'done' })
        return
      }
      const outcome = await this.#learnFrom(messages, streak)
      if (!this.#steps.isOpen()) return
      const now = this.#store.read()
      if (!isWalk(now) || now.before !== before) continue // somebody ended this run, and may have begun another
      this.#store.save(afterChunk(now, messages.length, outcome))
    }
  }

  async #learnFrom(messages: readonly SentMessage[], streak: TransientStreak): Promise<ChunkOutcome> {
    try {
      const added = await this.#steps.learnFrom(messages)
      streak.batchSucceeded()
      return { added }
    } catch (error) {
      const failure = streak.batchFailed(agentFailure(error, []))
      // What is wrong with the route will be wrong with every other chunk too.
      if (failure.providerWide) return { pausedBy: (error as Error).message }
      if (this.#steps.isOpen()) console.warn('[learner] chunk failed, skipping:', loggableError(error))
      return { isSkipped: true }
    }
  }

  #fail(error: unknown): void {
    if (!this.#steps.isOpen()) return
    console.error('[learner] walk failed:', loggableError(error))
    try {
      const message = failureText(error)
      this.#store.save({ ...this.#store.read(), phase: 'failed', error: message })
    } catch (second) {
      console.error('[learner] could not record the failure either:', loggableError(second))
    }
  }
}

type ChunkOutcome = { readonly added: number } | { readonly pausedBy: string } | { readonly isSkipped: true }

type Walk = LearnState & { readonly before: string }

function isWalk(state: LearnState): state is Walk {
  return state.phase === 'processing' && state.mode === 'sequential' && state.before !== undefined
}

function afterChunk(state: Walk, messages: number, outcome: ChunkOutcome): LearnState {
  if ('pausedBy' in outcome) return { ...state, phase: 'paused', error: outcome.pausedBy }
  const further = {
    ...state,
    cursor: (state.cursor ?? 0) + messages,
    messagesRead: (state.messagesRead ?? 0) + messages,
  }
  if ('isSkipped' in outcome) return { ...further, errored: (state.errored ?? 0) + 1 }
  const { error: _, ...succeeded } = further
  return {
    ...succeeded,
    entriesFound: (state.entriesFound ?? 0) + outcome.added,
    succeeded: (state.succeeded ?? 0) + 1,
  }
}
