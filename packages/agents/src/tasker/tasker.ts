/*
 * Has a model read conversations and writes the commitments that it is sure of to the task list,
 * each with a journal entry that can undo it. The public runs hand this object to `threadPass` or
 * `AgentPass`, which work through its `AgentWork` methods: a thread is prepared, asked about alone
 * or in a batch, and its entry committed. `commit` is where the answer meets the store: candidates
 * are cleaned, split at the confidence floor and sifted against earlier tasks, all writes in one
 * transaction. Mailbox owners' names are shared by the question and the commit, and kept per
 * mailbox.
 */
import { dueText } from '@tolvane/core/days.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { counted } from '@tolvane/core/text/counted.ts'
import { clipped } from '@tolvane/core/text/text-start.ts'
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
import { type BatchProgress, type QueuedThread, threadPass } from '../pass/thread-pass.ts'
import type { PromptContext } from '../prompt/prompt-context.ts'
import { type AskedThread, askedThread } from '../thread/asked-thread.ts'
import { latestInbound } from '../thread/thread-messages.ts'
import { threadMessageRevisionIsCurrent } from '../thread/thread-revision.ts'
import { sift } from './sift.ts'
import { coerceList, selfTerms, statusFor, type TaskCandidate } from './task-candidate.ts'
import { buildTaskerPrompt, renderExtractionBatch, renderForExtraction } from './tasker-prompt.ts'
import { EXTRACT_BATCH_SCHEMA, EXTRACT_SCHEMA } from './tasker-schema.ts'

/**
 * Journal entries carry this string, and the undo is registered under it, so the two have to stay
 * the same.
 */
export const TASKER_ACTION_CREATE = 'task.create'
export const TASKER_ACTION_DECLINE = 'task.decline'

export interface TaskerOptions extends AgentOptions {
  /** The user has asked for the tasks of these threads, so what was undone is made again. */
  readonly isAsked?: boolean
  readonly onProgress?: (progress: BatchProgress) => void
}

export interface TaskedThread extends ItemOutcome {
  readonly threadId: string
  readonly subject: string | null
  /** Tasks that were made. */
  readonly created: number
  /** Possible ones of which the model was not sure enough. */
  readonly declined: number
  /** The titles of those that were found again, and stand in the list as it is. */
  readonly standing: readonly string[]
}

/**
 * The outcomes of the pass are handed on as `threads`, with their sums beside them.
 */
export interface TaskResult extends Omit<AgentPassResult<TaskedThread>, 'outcomes'> {
  readonly scanned: number
  readonly created: number
  readonly declined: number
  readonly threads: readonly TaskedThread[]
}

type OwnSenders = ReturnType<MailRepo['ownSenders']>

/** Finds the commitments in conversations and puts them on the user's list. */
export class Tasker implements AgentWork<AskedThread, TaskedThread> {
  readonly id = 'tasker'
  readonly noun = 'thread'
  readonly #options: TaskerOptions
  readonly #tasks: TaskRepo
  readonly #mail: MailRepo
  /** By mailbox. */
  readonly #ownSenders = new Map<string, OwnSenders>()
  /**
   * Inclusive: a candidate right at the floor is sure.
   */
  readonly #floor: number
  /**
   * A function, so that a long-lived tasker reads the time afresh at each call, and a test can
   * hold it still.
   */
  readonly #now: () => Date

  constructor(options: TaskerOptions) {
    this.#options = options
    this.#tasks = new TaskRepo(options.db)
    this.#mail = new MailRepo(options.db)
    this.#floor = options.confidenceFloor ?? DEFAULT_CONFIDENCE_FLOOR
    this.#now = options.now ?? (() => new Date())
  }

  /**
   * Static, so that a journal can undo tasks without a tasker or a model provider at hand. It
   * reads the `taskId` that `#create` puts into `inverse`, and does nothing if there is none.
   */
  static registerUndo(journal: Journal, db: Db): void {
    journal.register(TASKER_ACTION_CREATE, (_, inverse) => {
      const { taskId } = inverse as { taskId?: string }
      if (taskId) new TaskRepo(db).remove(taskId)
    })
  }

  run(limit = 25): Promise<TaskResult> {
    return this.#pass(this.#tasks.pendingThreads(limit))
  }

  /** Exactly these threads, whatever the queue holds. */
  runThreads(threadIds: readonly string[]): Promise<TaskResult> {
    // The subject isn't looked up here. The outcome takes it from the thread that was read.
    return this.#pass(threadIds.map((id) => ({ id, subject: null })))
  }

  /**
   * Goes past the queue and the batches, and gives the outcome of the one thread without sums.
   */
  scanThread(threadId: string): Promise<TaskedThread> {
    return new AgentPass(this.#options.db, this).one(threadId)
  }

  async #pass(threads: readonly QueuedThread[]): Promise<TaskResult> {
    const { db, batchSize = 4, onProgress } = this.#options
    const { outcomes, ...result } = await threadPass(db, this, threads, { batchSize, onProgress })
    const sum = (counter: 'created' | 'declined') => outcomes.reduce((total, thread) => total + thread[counter], 0)
    return {
      scanned: outcomes.length,
      created: sum('created'),
      declined: sum('declined'),
      threads: outcomes,
      ...result,
    }
  }

  prepare(id: string): AskedThread | null {
    return askedThread(this.#options.db, id)
  }

  /**
   * Takes the thread out of the queue without a task or a journal entry.
   */
  setAside(id: string): void {
    this.#tasks.markScanned(id, this.#now())
  }

  nothingToAsk(id: string): string {
    return `Thread ${id} has no live messages to read.`
  }

  ask(asked: readonly AskedThread[], context: PromptContext, isSingle: boolean): Promise<InferenceResult> {
    const threads = asked.map(({ thread }) => thread)
    // `name || []` lets `flatMap` drop senders without a name, and the set drops repeats, as when
    // all threads of a batch are from one mailbox.
    const names = new Set(asked.flatMap(({ id }) => this.#sendersOfUser(id).flatMap(({ name }) => name || [])))
    const now = this.#now()
    // `isSingle` picks message, schema and token limit together, and these must agree, or the
    // answer has a shape that nobody asked for. The limit of a batch grows with it: four threads
    // get 400 + 4 × 520 = 2480 tokens.
    return this.#options.provider.complete({
      system: buildTaskerPrompt({ ...context, profile: this.#options.profile }),
      messages: [
        {
          role: 'user',
          content: isSingle ? renderForExtraction(threads[0], now, names) : renderExtractionBatch(threads, now, names),
        },
      ],
      schema: isSingle ? EXTRACT_SCHEMA : EXTRACT_BATCH_SCHEMA,
      schemaName: 'extract_tasks',
      maxTokens: isSingle ? 1400 : 400 + 520 * threads.length,
      cachePrefix: true,
    })
  }

  /**
   * Only a batch answer has `extractions`. Each entry in it holds `tasks` just as a single answer
   * does, so `commit` can treat both alike. An answer of null is passed on as undefined instead of
   * throwing.
   */
  entriesOf(value: unknown, count: number): ReadonlyMap<number, unknown> {
    return indexByThread((value as { extractions?: unknown } | null)?.extractions, count)
  }

  /**
   * Gives null, with nothing written, if the thread has changed since it was read.
   */
  commit(asked: AskedThread, entry: unknown, call: CallFacts): TaskedThread | null {
    const { db, profile, isAsked = false } = this.#options
    const { id: threadId, thread, revision } = asked
    // Addresses count as well as names, since a model may give either as the owner.
    const ownNames = this.#sendersOfUser(threadId).flatMap(({ name, address }) => [name, address])
    const selfWords = selfTerms(profile?.role, ownNames)
    const candidates = coerceList(entry, selfWords)
    // With a floor of 0.6, a candidate at 0.6 is sure and one at 0.59 is declined.
    const sure = candidates.filter(({ confidence }) => confidence >= this.#floor)
    const declined = candidates.filter(({ confidence }) => confidence < this.#floor)
    // Tasks, journal entries and the scan mark are written together or not at all. If one write
    // throws, the thread stays unmarked and no half of its tasks is left behind.
    return db.transaction(() => {
      // Mail can arrive while the model is answering. Without this check the thread would be
      // marked as scanned with a message in it that the model never saw.
      if (!threadMessageRevisionIsCurrent(db, threadId, revision)) return null
      // The earlier tasks are read inside the transaction, so those made while the model was
      // answering are known too.
      const { fresh, standing } = sift(sure, this.#tasks.madeOn(threadId), { selfWords, isAsked })
      for (const candidate of fresh) this.#create(asked, candidate, call)
      if (declined.length > 0) this.#decline(asked, declined, call)
      // Also when nothing was found, or else a thread without commitments would be read again at
      // each run.
      this.#tasks.markScanned(threadId, this.#now())
      const [{ subject }, { costCents }] = [thread, call]
      return { threadId, subject, created: fresh.length, declined: declined.length, standing, costCents }
    })()
  }

  /** How the user is called in the mailbox that has the thread. */
  #sendersOfUser(threadId: string): OwnSenders {
    const accountId = this.#mail.accountIdForThread(threadId) ?? ''
    // Looked up once per mailbox and kept as long as this tasker lives. An empty list is kept too,
    // since `??` passes over null and undefined only.
    const senders = this.#ownSenders.get(accountId) ?? this.#mail.ownSenders(accountId)
    this.#ownSenders.set(accountId, senders)
    return senders
  }

  /**
   * The task and its journal entry point at each other, so this takes three steps: make the task,
   * record the action with the task's id, then write the action's id back to the task. `commit`
   * calls it inside its transaction, which keeps the links whole.
   */
  #create({ id: threadId, thread, messages }: AskedThread, candidate: TaskCandidate, call: CallFacts): void {
    const { title, owner, due_at: dueAt, evidence, confidence } = candidate
    const { memoryUsed, model, provider } = call
    const status = statusFor(candidate)
    // The latest mail from outside counts as the source. A thread that has only the user's own
    // messages falls back to the last of them.
    const sourceMessageId = (latestInbound(messages) ?? messages.at(-1))?.id
    const taskId = this.#tasks.create({ title, threadId, sourceMessageId, owner, dueAt, status })
    // An owner and a date give " for Ana Keller, due 2026-04-03". The user's own task without a
    // date adds nothing.
    const details = [owner && ` for ${owner}`, dueAt && `, due ${dueText(dueAt)}`].filter(Boolean).join('')
    const actionId = this.#options.journal.record({
      agent: this.id,
      type: TASKER_ACTION_CREATE,
      targetKind: 'task',
      targetId: taskId,
      summary: `Created "${clipped(title, 60)}"${details} from ${quotedSubject(thread.subject, 40)}`,
      payload: { threadId, title, owner, dueAt, status, evidence, memoryUsed, model, provider },
      inverse: { taskId, threadId },
      confidence,
    })
    this.#tasks.setActionId(taskId, actionId)
  }

  /**
   * One entry for all that were declined on the thread, with the floor of that moment beside each
   * confidence. Nothing was made, so there is nothing to reverse.
   */
  #decline({ id, thread }: AskedThread, declined: readonly TaskCandidate[], { model, provider }: CallFacts): void {
    const commitments = counted(declined.length, 'possible commitment')
    this.#options.journal.record({
      agent: this.id,
      type: TASKER_ACTION_DECLINE,
      targetKind: 'thread',
      targetId: id,
      summary: `Declined ${commitments} in ${quotedSubject(thread.subject, 40)} — below the confidence floor`,
      payload: {
        floor: this.#floor,
        declined: declined.map(({ title, confidence, evidence }) => ({ title, confidence, evidence })),
        model,
        provider,
      },
      reversible: false,
    })
  }
}
