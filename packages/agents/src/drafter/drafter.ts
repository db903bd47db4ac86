import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import type { LiveDraftState } from '@tolvane/core/repos/compose/draft-item.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { AgentPass, type AgentPassResult } from '../pass/agent-pass.ts'
import type { DraftRequest } from './drafter-prompt.ts'
import {
  type AgentProgress,
  DRAFTER_ACTION_WRITE,
  type DraftedThread,
  type DrafterOptions,
  Drafting,
} from './drafting.ts'

export interface DraftResult extends Omit<AgentPassResult<DraftedThread>, 'outcomes'> {
  readonly scanned: number
  readonly drafted: number
  readonly skipped: number
  readonly threads: readonly DraftedThread[]
}

/** Writes replies for the user to read, change and send. The recipient is never the model's choice. */
export class Drafter {
  readonly id = 'drafter'
  readonly #options: DrafterOptions

  constructor(options: DrafterOptions) {
    this.#options = options
  }

  static registerUndo(journal: Journal, db: Db): void {
    journal.register(DRAFTER_ACTION_WRITE, (_, inverse) => {
      const { draftId, supersededId, supersededState } = inverse as {
        draftId?: string
        supersededId?: string
        supersededState?: LiveDraftState
      }
      if (!draftId) return
      const drafts = new DraftRepo(db)
      db.transaction(() => {
        drafts.remove(draftId)
        if (supersededId && supersededState) drafts.restoreDiscarded(supersededId, supersededState)
      })()
    })
  }

  run(limit = 25): Promise<DraftResult> {
    return this.#pass(
      new DraftRepo(this.#options.db).pendingThreads(limit).map(({ id }) => id),
      {},
    )
  }

  /** Exactly these threads, whatever the queue holds. Instructions are for one thread only. */
  async runThreads(threadIds: readonly string[], instructions?: string, forceDraft = false): Promise<DraftResult> {
    const direction = instructions?.trim()
    if (direction && threadIds.length !== 1) {
      throw new Error('Specific draft instructions require exactly one target thread.')
    }
    return this.#pass(threadIds, { instructions: direction, forceDraft })
  }

  draftThread(threadId: string, instructions?: string, forceDraft = false): Promise<DraftedThread> {
    const request = { instructions: instructions?.trim(), forceDraft }
    const { pass } = this.#begin(1, request)
    return pass.one(threadId)
  }

  async #pass(threadIds: readonly string[], request: DraftRequest): Promise<DraftResult> {
    const { pass, tell } = this.#begin(threadIds.length, request)
    const { outcomes, ...result } = await pass.run(threadIds)
    tell('finished')
    const drafted = outcomes.filter((thread) => thread.drafted).length
    return { scanned: outcomes.length, drafted, skipped: outcomes.length - drafted, threads: outcomes, ...result }
  }

  #begin(total: number, request: DraftRequest) {
    const { db, batchSize = 3, onProgress } = this.#options
    let done = 0
    const tell = (phase: AgentProgress['phase'], subject: string | null = null) => {
      try {
        onProgress?.({ done, total, subject, phase })
      } catch (error) {
        // The drafts are written, whoever could not be told.
        console.error('[drafter] progress callback failed:', loggableError(error))
      }
    }
    const drafting = new Drafting(this.#options, request, {
      thinking: (subject) => tell('thinking', subject),
      saved(subject) {
        done++
        tell('saving', subject)
      },
    })
    return { pass: new AgentPass(db, drafting, { batchSize, onReading: () => tell('reading') }), tell }
  }
}
