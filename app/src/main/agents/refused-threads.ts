import { threadMessageRevision } from '@tolvane/agents/thread/thread-revision.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import type { Db } from '@tolvane/core/db/store.ts'

/** It may have been a bad moment of the model's. */
const FIRST_REST_MS = 10 * 60_000
/** What is refused in the morning has another chance before the evening. */
const LONGEST_REST_MS = 6 * 60 * 60_000

interface Refusal {
  readonly revision: string
  readonly restMs: number
  isResting: boolean
}

/**
 * Threads that a model has refused although it answers others. All that is asked about in the same call fails with them, and a
 * stranger can write such mail on purpose. So they rest, each time for longer, unless new mail comes in. The next process finds
 * them out anew.
 */
export class RefusedThreads {
  readonly #db: Db
  readonly #clock: Pick<Clock, 'after'>
  readonly #refusals = new Map<string, Refusal>()

  constructor(db: Db, clock: Pick<Clock, 'after'>) {
    this.#db = db
    this.#clock = clock
  }

  /** `revision` is the thread's as the model saw it. */
  add(threadId: string, revision: string): void {
    const last = this.#refusals.get(threadId)
    const restMs = last?.revision === revision ? Math.min(4 * last.restMs, LONGEST_REST_MS) : FIRST_REST_MS
    const refusal = { revision, restMs, isResting: true }
    this.#refusals.set(threadId, refusal)
    this.#clock.after(restMs, () => {
      refusal.isResting = false
    })
  }

  /** The head of the queue without them. */
  othersIn(queue: (limit: number) => readonly { readonly id: string }[], limit: number): string[] {
    const ids = queue(limit + this.#refusals.size).map(({ id }) => id)
    return ids.filter((id) => !this.#isResting(id)).slice(0, limit)
  }

  #isResting(threadId: string): boolean {
    const refusal = this.#refusals.get(threadId)
    return refusal?.isResting === true && refusal.revision === threadMessageRevision(this.#db, threadId)
  }
}
