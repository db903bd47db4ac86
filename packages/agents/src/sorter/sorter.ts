import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { ScanRepo } from '@tolvane/core/repos/agents/scans.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { type AgentOptions, DEFAULT_CONFIDENCE_FLOOR } from '../pass/agent-options.ts'
import {
  AgentPass,
  type AgentPassResult,
  type AgentWork,
  type CallFacts,
  type ItemOutcome,
} from '../pass/agent-pass.ts'
import { indexByThread } from '../pass/echo-numbers.ts'
import type { InferenceResult } from '../pass/inference.ts'
import { quotedSubject } from '../pass/summary-text.ts'
import { type BatchProgress, type QueuedThread, stillQueued, threadPass } from '../pass/thread-pass.ts'
import type { PromptContext } from '../prompt/prompt-context.ts'
import { type AskedThread, askedThread } from '../thread/asked-thread.ts'
import { threadMessageRevisionIsCurrent } from '../thread/thread-revision.ts'
import { labelsOf, readRoute } from './route-decision.ts'
import { ProviderSorterInference, type SorterInference } from './sorter-inference.ts'

const SORTER_ACTION_ROUTE = 'route.assign'

const HORIZON_MS = 30 * 24 * 60 * 60 * 1000

export interface SorterOptions extends AgentOptions {
  /** Files the threads in place of the provider alone. */
  readonly inference?: SorterInference
  readonly onProgress?: (progress: BatchProgress) => void
}

export interface SortedThread extends ItemOutcome {
  readonly threadId: string
  readonly subject: string | null
  readonly branch: string | null
  readonly vendor: string | null
}

export interface SortResult extends Omit<AgentPassResult<SortedThread>, 'outcomes'> {
  readonly scanned: number
  readonly routed: number
  readonly unlabelled: number
  readonly threads: readonly SortedThread[]
}

/** Files each recent conversation under the company's place and the organisation that it is about. */
export class Sorter implements AgentWork<AskedThread, SortedThread> {
  readonly id = 'sorter'
  readonly noun = 'thread'
  readonly #options: SorterOptions
  readonly #inference: SorterInference
  readonly #confidenceFloor: number
  readonly #now: () => Date
  readonly #mail: MailRepo
  readonly #scans: ScanRepo

  constructor(options: SorterOptions) {
    const { db, provider, inference = new ProviderSorterInference(provider) } = options
    this.#options = options
    this.#inference = inference
    this.#confidenceFloor = options.confidenceFloor ?? DEFAULT_CONFIDENCE_FLOOR
    this.#now = options.now ?? (() => new Date())
    this.#mail = new MailRepo(db)
    this.#scans = new ScanRepo(db)
  }

  static registerUndo(journal: Journal, db: Db): void {
    journal.register(SORTER_ACTION_ROUTE, (_, inverse) => {
      const { threadId, previousBranch, previousVendor } = inverse as Readonly<
        Record<string, string | null | undefined>
      >
      if (!threadId) return
      new MailRepo(db).setRoute(threadId, { branch: previousBranch ?? undefined, vendor: previousVendor ?? undefined })
    })
  }

  run(limit = 50): Promise<SortResult> {
    return this.#pass(this.#queue(limit))
  }

  /** Those of the threads that still wait to be filed. */
  runThreads(threadIds: readonly string[]): Promise<SortResult> {
    return this.#pass(stillQueued(threadIds, this.#queue(-1)))
  }

  sortThread(threadId: string): Promise<SortedThread> {
    return new AgentPass(this.#options.db, this).one(threadId)
  }

  #queue(limit: number): QueuedThread[] {
    return this.#mail.unroutedThreads(limit, new Date(this.#now().getTime() - HORIZON_MS).toISOString())
  }

  async #pass(threads: readonly QueuedThread[]): Promise<SortResult> {
    const { db, batchSize = 10, onProgress } = this.#options
    const { outcomes, ...result } = await threadPass(db, this, threads, { batchSize, onProgress })
    const routed = outcomes.filter(({ branch, vendor }) => branch ?? vendor).length
    return { scanned: outcomes.length, routed, unlabelled: outcomes.length - routed, threads: outcomes, ...result }
  }

  prepare(id: string): AskedThread | null {
    return askedThread(this.#options.db, id, { newest: 8 })
  }

  setAside(id: string): void {
    this.#scans.mark(this.id, id, this.#now())
  }

  nothingToAsk(id: string): string {
    return `Thread ${id} has no live messages to file.`
  }

  ask(asked: readonly AskedThread[], context: PromptContext, single: boolean): Promise<InferenceResult> {
    return this.#inference.infer({
      threads: asked.map(({ thread }) => thread),
      context: { ...context, profile: this.#options.profile, known: this.#mail.knownRouteLabels() },
      confidenceFloor: this.#confidenceFloor,
      single,
    })
  }

  entriesOf(value: unknown, count: number): ReadonlyMap<number, unknown> {
    return indexByThread((value as { routes?: unknown } | null)?.routes, count)
  }

  commit({ id: threadId, thread, revision }: AskedThread, entry: unknown, call: CallFacts): SortedThread | null {
    const { db } = this.#options
    const decision = readRoute(entry)
    return db.transaction(() => {
      if (!threadMessageRevisionIsCurrent(db, threadId, revision)) return null
      // Known labels are read again: another thread of the same answer may have brought one.
      const labels = labelsOf(decision, this.#confidenceFloor, this.#mail.knownRouteLabels())
      const names = [labels.branch, labels.vendor].filter((name) => name !== null)
      if (names.length > 0) this.#file(threadId, thread.subject, labels, names.join(' · '), decision.confidence, call)
      this.#scans.mark(this.id, threadId, this.#now())
      return { threadId, subject: thread.subject, ...labels, costCents: call.costCents }
    })()
  }

  #file(
    threadId: string,
    subject: string | null,
    { branch, vendor }: Pick<SortedThread, 'branch' | 'vendor'>,
    names: string,
    confidence: number,
    { model, provider, inference }: CallFacts,
  ): void {
    const previous = this.#mail.setRoute(threadId, { branch: branch ?? undefined, vendor: vendor ?? undefined })
    if (!previous) return
    this.#options.journal.record({
      agent: this.id,
      type: SORTER_ACTION_ROUTE,
      targetKind: 'thread',
      targetId: threadId,
      summary: `Filed ${quotedSubject(subject, 44)} under ${names}`,
      payload: { branch, vendor, model, provider, inference },
      inverse: { threadId, ...previous },
      confidence,
    })
  }
}
