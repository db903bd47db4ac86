/*
 * Takes up to 2000 sent messages in requests of twelve to the model and hands the answers to
 * `ingestAnswers`. A provider that supports batches gets all requests in one submission; with
 * another, a `LearnerWalk` reads and asks step by step. Both ways share one `LearnStateStore`, and
 * the methods that steer a run decide from the saved state, not from fields of this object.
 * `start` opens a run, `poll` and `resume` carry it on, and `cancel` sets it back to idle.
 */
import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { MailRepo, type SentMessage } from '@tolvane/core/repos/mail/mail.ts'
import type { Profile } from '@tolvane/core/repos/settings/profile.ts'
import { type ProviderAdapter, supportsBatch } from '@tolvane/providers/provider.ts'
import { type LearnState, LearnStateStore, NO_SENT_MAIL } from './learn-state.ts'
import { LearnerBatch } from './learner-batch.ts'
import { extractRequest } from './learner-prompt.ts'
import { LearnerWalk } from './learner-walk.ts'
import { ingestAnswers } from './memory-ingest.ts'

export interface LearnerOptions {
  readonly db: Db
  readonly journal: Journal
  readonly provider: ProviderAdapter
  /** Asked for each request. */
  readonly profile: () => Profile
  /** Told every state that is saved. */
  readonly onProgress?: (state: LearnState) => void
  readonly now?: () => Date
}

const MESSAGES_PER_REQUEST = 12
const MAX_MESSAGES = 2000

/**
 * Reads what the user has sent, once, and proposes what it shows of how they work. Nothing of it is used before they have
 * confirmed it. Reading the state is what moves it on: `poll` may be called at any time.
 */
export class Learner {
  readonly #options: LearnerOptions
  readonly #mail: MailRepo
  readonly #store: LearnStateStore
  readonly #walk: LearnerWalk
  /** Null: the route takes no batches. */
  readonly #batch: LearnerBatch | null
  readonly #now: () => Date

  constructor(options: LearnerOptions) {
    const { db, journal, provider, onProgress } = options
    this.#options = options
    this.#mail = new MailRepo(db)
    this.#store = new LearnStateStore(db, onProgress)
    this.#now = options.now ?? (() => new Date())
    this.#walk = new LearnerWalk(this.#store, MESSAGES_PER_REQUEST, {
      // A limit of zero or less gives an empty page without a query.
      read: (before, offset, limit) => (limit > 0 ? this.#mail.sentMessages({ before, offset, limit }) : []),
      learnFrom: async (messages) => {
        // One answer per call here, wrapped in a list because `ingestAnswers` takes several. The
        // walk gets back the number of new entries.
        const { value } = await provider.complete(this.#requestFor(messages))
        return ingestAnswers(db, journal, [value])
      },
      isOpen: () => db.open,
    })
    // `finish` gets the count of new entries and runs in the same transaction as their storing, so
    // if it throws, the entries are rolled back too.
    this.#batch = supportsBatch(provider)
      ? new LearnerBatch(this.#store, provider, (answers, finish) =>
          db.transaction(() => finish(ingestAnswers(db, journal, answers)))(),
        )
      : null
  }

  state(): LearnState {
    return this.#store.read()
  }

  /**
   * Counts without the cap of `start`, so it may name more messages than a run reads. With no
   * oldest message the field is left out, not null.
   */
  available(): { readonly messages: number; readonly oldest?: string } {
    const { messages, oldest } = this.#mail.sentMail()
    return oldest === null ? { messages } : { messages, oldest }
  }

  /** Does nothing while a run is under way. A paused one begins anew: `resume` continues it. */
  async start(limit = MAX_MESSAGES): Promise<LearnState> {
    const state = this.#store.read()
    if (state.phase === 'submitted' || state.phase === 'processing') return state
    // One instant serves the count and the reading, so both speak of the same stretch of mail.
    const before = this.#now().toISOString()
    const total = Math.min(limit, this.#mail.sentMail(before).messages)
    // A limit of 0 ends here too, with the same error as an empty mailbox.
    if (total === 0) return this.#store.save({ phase: 'failed', error: NO_SENT_MAIL })
    if (!this.#batch) return this.#startWalk(before, total)
    const requests = chunks(this.#mail.sentMessages({ before, limit: total })).map((messages, index) => ({
      customId: `learn-${index}`,
      request: this.#requestFor(messages),
    }))
    return this.#batch.submit(requests, total, before)
  }

  #startWalk(before: string, total: number): LearnState {
    // Saved before `begin`, which takes no arguments: the stored state is what tells the walk of
    // this run. With 30 messages, `requests` is ceil(30 / 12) = 3.
    const state = this.#store.save({
      phase: 'processing',
      mode: 'sequential',
      before,
      submittedAt: before,
      total,
      cursor: 0,
      messagesRead: 0,
      entriesFound: 0,
      requests: Math.ceil(total / MESSAGES_PER_REQUEST),
      costCents: null,
    })
    this.#walk.begin()
    return state
  }

  resume(): LearnState {
    const state = this.#store.read()
    // A walk saved as processing passes as well, so that `begin` is called for it again; a batch
    // run is returned untouched.
    if (state.mode !== 'sequential' || (state.phase !== 'paused' && state.phase !== 'processing')) return state
    // The spread keeps the cursor and the counts, so only the phase changes.
    const resumed = state.phase === 'paused' ? this.#store.save({ ...state, phase: 'processing' }) : state
    this.#walk.begin()
    return resumed
  }

  async poll(): Promise<LearnState> {
    const state = this.#store.read()
    if (state.mode === 'sequential') {
      if (state.phase === 'processing') this.#walk.begin() // after a restart nobody walks
      return state
    }
    const isOver = state.phase === 'done' || state.phase === 'failed'
    // The provider is asked only about a batch that has an id and isn't over. Without batch
    // support the saved state is returned as it stands.
    return this.#batch && state.batchId && !isOver ? this.#batch.poll(state.batchId) : state
  }

  /** At once, whatever the provider says. */
  async cancel(): Promise<LearnState> {
    // The id is read first, because the idle state is written without it. That write also precedes
    // the call to the provider, so the run is idle even if the call rejects.
    const { batchId } = this.#store.read()
    const idle = this.#store.save({ phase: 'idle' })
    await this.#batch?.cancel(batchId)
    return idle
  }

  #requestFor(messages: readonly SentMessage[]) {
    return extractRequest(messages, this.#options.profile())
  }
}

function chunks(messages: readonly SentMessage[]): SentMessage[][] {
  // 25 messages make ceil(25 / 12) = 3 chunks of 12, 12 and 1, since `slice` stops at the end of
  // the list. No messages make no chunks.
  return Array.from({ length: Math.ceil(messages.length / MESSAGES_PER_REQUEST) }, (_, index) =>
    messages.slice(index * MESSAGES_PER_REQUEST, (index + 1) * MESSAGES_PER_REQUEST),
  )
}
