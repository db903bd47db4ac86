import { setImmediate } from 'node:timers/promises'
import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'
import { MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import { LimitExhaustedError } from '@tolvane/providers/provider-errors.ts'
import { gatherContext, type PromptContext } from '../prompt/prompt-context.ts'
import { ThreadChangedDuringInferenceError } from '../thread/thread-revision.ts'
import {
  type AgentFailure,
  agentFailure,
  incompleteFailure,
  PartialBatchError,
  TransientStreak,
} from './agent-failure.ts'
import { chunkByBudget } from './echo-numbers.ts'
import type { InferenceItemMeta, InferenceResult } from './inference.ts'

/** The agents that work through a queue. */
export type QueueAgentId = 'reviewer' | 'sorter' | 'tasker' | 'drafter' | 'chaser'

/** What is put to the model for one item. */
export interface AskedItem {
  readonly id: string
  /** The conversation whose change makes the answer worthless. */
  readonly threadId: string
  /** What memory is searched for. */
  readonly searchText: string
  /** How much of the prompt it takes. */
  readonly chars: number
}

/** The call behind an answer, as the journal names it. */
export interface CallFacts {
  readonly provider: string
  readonly model: string
  /** Once for each call, however many items it had. */
  readonly costCents: number | null
  /** The ids of the memory entries that the model was given. */
  readonly memoryUsed: readonly string[]
  readonly inference?: InferenceItemMeta
}

export interface ItemOutcome {
  readonly costCents: number | null
}

/**
 * What makes one agent differ from the others. Everything is called in this order: `prepare` for each item, one `ask`, and
 * `commit` for each entry of the answer.
 */
export interface AgentWork<Asked extends AskedItem, Outcome extends ItemOutcome> {
  readonly id: QueueAgentId
  readonly noun: 'thread' | 'task'
  /** Takes the conversation's revision too. Null: there is nothing to ask about. */
  prepare(id: string): Asked | null
  /** What becomes of an item that a pass has nothing to ask about. `isAlone`: its batch held no other. */
  setAside(id: string, isAlone: boolean): void
  /** The sentence for somebody who asked for just this item. */
  nothingToAsk(id: string): string
  /** One call, about one item or about several, numbered from 1. */
  ask(asked: readonly Asked[], context: PromptContext, isSingle: boolean): Promise<InferenceResult>
  /** The entries of an answer about several items, by number. */
  entriesOf(value: unknown, count: number): ReadonlyMap<number, unknown>
  /** Reads one entry and writes what it says, in one transaction. Null: the conversation has changed meanwhile. */
  commit(asked: Asked, entry: unknown, call: CallFacts, isSingle: boolean): Outcome | null
}

export interface AgentPassResult<Outcome> {
  readonly outcomes: readonly Outcome[]
  /** Attempted without an outcome. A spent usage limit doesn't count. */
  readonly failed: number
  readonly attempted: number
  readonly untouched: number
  readonly failures: readonly AgentFailure[]
  /** Null: no call had a price. */
  readonly costCents: number | null
  readonly limitReached: boolean
  readonly durationMs: number
}

export interface PassOptions {
  /** Items in one call. */
  readonly batchSize?: number
  /** How much mail one call may carry. A larger batch takes several. */
  readonly maxChars?: number
  /** Told before each batch, with the number of items before it. */
  readonly onBatch?: (first: number) => void
  /** Told before the items of a call are read. */
  readonly onReading?: () => void
}

/** About 30,000 tokens, which leaves room for the system prompt and the answer. */
export const PROMPT_BUDGET_CHARS = 120_000

interface BatchResult<Outcome> {
  readonly outcomes: readonly Outcome[]
  /** The items that were put to the model. */
  readonly asked: readonly string[]
  readonly done: ReadonlySet<string>
  readonly stopped?: AgentFailure
}

/**
 * Takes an agent through a list of items, several to a call. Each result is written by itself, and only if the mail is
 * still what the model saw. Ordinary failures end up in the result: a pass rejects only when the store itself fails it.
 */
export class AgentPass<Asked extends AskedItem, Outcome extends ItemOutcome> {
  readonly #db: Db
  readonly #work: AgentWork<Asked, Outcome>
  readonly #options: PassOptions
  readonly #streak = new TransientStreak()

  constructor(db: Db, work: AgentWork<Asked, Outcome>, options: PassOptions = {}) {
    this.#db = db
    this.#work = work
    this.#options = options
  }

  async run(ids: readonly string[]): Promise<AgentPassResult<Outcome>> {
    const startedAt = performance.now()
    const batchSize = Math.max(1, Math.trunc(this.#options.batchSize ?? 1))
    const outcomes: Outcome[] = []
    const failures: AgentFailure[] = []
    let attempted = 0
    let failed = 0
    let isOver = false
    const fail = (failure: AgentFailure) => {
      failures.push(failure)
      isOver ||= failure.providerWide
    }

    for (let first = 0; first < ids.length && !isOver && this.#db.open; first += batchSize) {
      const batch = ids.slice(first, first + batchSize)
      this.#options.onBatch?.(first)
      try {
        const { asked, done, stopped, ...result } = await this.#batch(batch)
        outcomes.push(...result.outcomes)
        attempted += asked.length
        const missing = asked.filter((id) => !done.has(id))
        failed += missing.length
        if (stopped) {
          console.warn(`[${this.#work.id}] stopped: ${stopped.category} retrying missing ${this.#work.noun}s`)
          fail(stopped)
        } else if (missing.length > 0) fail(incompleteFailure(missing))
      } catch (error) {
        if (!this.#db.open) break // the application has quit meanwhile
        const partial = partialOf<Outcome>(error, batch)
        const failure = this.#streak.batchFailed(agentFailure(partial.reason, partial.failedTargetIds))
        outcomes.push(...partial.outcomes)
        attempted += partial.attemptedBeforeFailure + failure.attempted
        failed += partial.attemptedBeforeFailure - partial.outcomes.length
        if (failure.category !== 'quota') failed += failure.attempted
        this.#log(failure, partial.reason)
        fail(failure)
      }
      await setImmediate() // windows have their turn before the next batch is read
    }

    const costs = outcomes.flatMap(({ costCents }) => costCents ?? [])
    return {
      outcomes,
      failed,
      attempted,
      untouched: Math.max(0, ids.length - attempted),
      failures,
      costCents: costs.length > 0 ? costs.reduce((sum, cents) => sum + cents) : null,
      limitReached: failures.some(({ category }) => category === 'quota'),
      durationMs: Math.round(performance.now() - startedAt),
    }
  }

  /** One item in a call of its own. Fails when nothing comes of it. */
  async one(id: string): Promise<Outcome> {
    this.#options.onReading?.()
    const asked = this.#work.prepare(id)
    if (!asked) throw new Error(this.#work.nothingToAsk(id))
    return this.#askOne(asked)
  }

  async #batch(ids: readonly string[]): Promise<BatchResult<Outcome>> {
    this.#options.onReading?.()
    const asked = ids.flatMap((id) => this.#work.prepare(id) ?? this.#setAside(id, ids.length === 1))
    if (asked.length === 0) return { outcomes: [], asked: [], done: new Set() }
    if (asked.length === 1) {
      const outcome = await this.#askOne(asked[0])
      this.#streak.batchSucceeded()
      return { outcomes: [outcome], asked: [asked[0].id], done: new Set([asked[0].id]) }
    }
    const groups = chunkByBudget(asked, this.#options.maxChars ?? PROMPT_BUDGET_CHARS, ({ chars }) => chars)
    return groups.length > 1 ? this.#inGroups(groups.map((group) => group.map(({ id }) => id))) : this.#askAll(asked)
  }

  #setAside(id: string, isAlone: boolean): [] {
    this.#work.setAside(id, isAlone)
    return []
  }

  /** Each group is read again when its turn comes: the calls before it took minutes, in which mail may have come. */
  async #inGroups(groups: readonly (readonly string[])[]): Promise<BatchResult<Outcome>> {
    const outcomes: Outcome[] = []
    const asked: string[] = []
    const done = new Set<string>()
    for (const group of groups) {
      try {
        const result = await this.#batch(group)
        outcomes.push(...result.outcomes)
        asked.push(...result.asked)
        for (const id of result.done) done.add(id)
        if (result.stopped) return { outcomes, asked, done, stopped: result.stopped }
      } catch (error) {
        const own = partialOf<Outcome>(error, group)
        throw new PartialBatchError(
          own.reason,
          own.failedTargetIds,
          [...outcomes, ...own.outcomes],
          asked.length + own.attemptedBeforeFailure,
        )
      }
    }
    return { outcomes, asked, done }
  }

  /** Whatever fails once something is committed takes the outcomes along: somebody has to hear of them. */
  async #askAll(asked: readonly Asked[]): Promise<BatchResult<Outcome>> {
    const { context, result } = await this.#call(asked, false)
    const failures = result.failures ?? new Map<number, Error>()
    if (failures.size < asked.length) this.#streak.batchSucceeded()
    const entries = this.#work.entriesOf(result.value, asked.length)
    const outcomes: Outcome[] = []
    const done = new Set<string>()
    const omitted: Asked[] = []
    let stopped: AgentFailure | undefined
    const keep = (id: string, outcome: Outcome) => {
      outcomes.push(outcome)
      done.add(id)
    }
    try {
      for (const [index, item] of asked.entries()) {
        const number = index + 1
        if (failures.has(number)) continue
        if (!entries.has(number)) omitted.push(item)
        else {
          const call = callFacts(result, context, number)
          const outcome = this.#work.commit(item, entries.get(number), call, false)
          if (outcome) keep(item.id, outcome)
        }
      }
      if (failures.size === 0) stopped = await this.#retryEachAlone(omitted, keep)
    } catch (error) {
      const unfinished = asked.filter(({ id }) => !done.has(id)).map(({ id }) => id)
      throw new PartialBatchError(error, unfinished, outcomes)
    }
    const [firstFailure] = failures.values()
    if (firstFailure) {
      const failed = asked.filter((_, index) => failures.has(index + 1)).map(({ id }) => id)
      throw new PartialBatchError(firstFailure, failed, outcomes, asked.length - failed.length)
    }
    return { outcomes, asked: asked.map(({ id }) => id), done, stopped }
  }

  /** Models leave items out of an answer. Gives the failure that ended the retries, if one did. */
  async #retryEachAlone(
    omitted: readonly Asked[],
    keep: (id: string, outcome: Outcome) => void,
  ): Promise<AgentFailure | undefined> {
    const { id: agent, noun } = this.#work
    if (omitted.length > 0) console.warn(missingFromBatch(agent, omitted.length, noun))
    const unfinished: string[] = []
    for (const [index, { id }] of omitted.entries()) {
      try {
        keep(id, await this.one(id))
        this.#streak.batchSucceeded()
      } catch (error) {
        if (error instanceof LimitExhaustedError || !this.#db.open) throw error
        console.warn(`[${agent}] retry of a missing ${noun} failed:`, loggableError(error))
        unfinished.push(id)
        const failure = this.#streak.batchFailed(agentFailure(error, [id]))
        if (!failure.providerWide) continue
        const targetIds = [...unfinished, ...omitted.slice(index + 1).map((item) => item.id)]
        return { ...failure, targetIds, attempted: targetIds.length }
      }
    }
    return undefined
  }

  async #askOne(asked: Asked): Promise<Outcome> {
    const { context, result } = await this.#call([asked], true)
    const failure = result.failures?.get(1)
    if (failure) throw failure
    const outcome = this.#work.commit(asked, result.value, callFacts(result, context, 1), true)
    if (!outcome) throw new ThreadChangedDuringInferenceError(asked.threadId)
    return outcome
  }

  async #call(
    asked: readonly Asked[],
    isSingle: boolean,
  ): Promise<{ context: PromptContext; result: InferenceResult }> {
    const context = gatherContext(this.#db, ...asked.map(({ searchText }) => searchText))
    const result = await this.#work.ask(asked, context, isSingle)
    new MemoryRepo(this.#db).markUsed(context.memory.map(({ id }) => id))
    return { context, result }
  }

  #log({ category, attempted }: AgentFailure, reason: unknown): void {
    const { id: agent, noun } = this.#work
    if (category === 'quota') console.warn(`[${agent}] stopped: quota`)
    else if (reason instanceof ThreadChangedDuringInferenceError)
      console.warn(`[${agent}] mail came in during a call: the next pass reads that ${noun} again`)
    else console.error(`[${agent}] batch failed: ${category} (${attempted} items)`, loggableError(reason))
  }
}

function missingFromBatch(agent: string, count: number, noun: string): string {
  const left = count === 1 ? `1 ${noun} was` : `${count} ${noun}s were`
  return `[${agent}] ${left} missing from the batch response, retrying ${count === 1 ? 'it' : 'each'} alone`
}

function partialOf<Outcome>(error: unknown, ids: readonly string[]): PartialBatchError<Outcome> {
  // Only a pass of the same agent throws one, so its outcomes are of this kind.
  return error instanceof PartialBatchError ? (error as PartialBatchError<Outcome>) : new PartialBatchError(error, ids)
}

function callFacts(result: InferenceResult, { memory }: PromptContext, number: number): CallFacts {
  const inference = result.itemMeta?.get(number)
  return {
    provider: inference?.decisionProvider ?? result.provider,
    model: inference?.model ?? result.model,
    costCents: number === 1 ? result.costCents : null,
    memoryUsed: memory.map(({ id }) => id),
    inference,
  }
}
