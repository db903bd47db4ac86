import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { clipped } from '@tolvane/core/text/text-start.ts'
import { type AgentOptions, DEFAULT_CONFIDENCE_FLOOR } from '../pass/agent-options.ts'
import type { AgentWork, AskedItem, CallFacts, ItemOutcome } from '../pass/agent-pass.ts'
import { indexByTask } from '../pass/echo-numbers.ts'
import type { InferenceResult } from '../pass/inference.ts'
import { readWrittenAnswer, skipPayload, skipReason, type WrittenAnswer } from '../pass/written-answer.ts'
import type { PromptContext } from '../prompt/prompt-context.ts'
import { renderThread } from '../thread/render-thread.ts'
import { newestThreadMessages } from '../thread/thread-messages.ts'
import { threadMessageRevision, threadMessageRevisionIsCurrent } from '../thread/thread-revision.ts'
import { addressFor, type ChaseTarget, daysLate } from './chase-target.ts'
import { buildChaserPrompt, lateness, renderChasingBatch, renderForChasing } from './chaser-prompt.ts'
import { NUDGE_BATCH_SCHEMA, NUDGE_SCHEMA } from './chaser-schema.ts'

export const CHASER_ACTION_NUDGE = 'nudge.write'
export const CHASER_ACTION_SKIP = 'nudge.skip'

export interface ChaserOptions extends AgentOptions {
  /** Told before each batch, with the title of its first task. */
  readonly onProgress?: (progress: { readonly done: number; readonly total: number; readonly title: string }) => void
}

export interface ChasedTask extends ItemOutcome {
  readonly taskId: string
  readonly title: string
  readonly owner: string
  readonly nudged: boolean
  /** Why nothing was written. */
  readonly skipped?: string
}

interface TaskToChase extends AskedItem {
  readonly target: ChaseTarget
  readonly revision: string
}

interface NudgeVerdict extends WrittenAnswer {
  readonly shouldNudge: boolean
}

/** What the Chaser does with the tasks of one pass. */
export class Chasing implements AgentWork<TaskToChase, ChasedTask> {
  readonly id = 'chaser'
  readonly noun = 'task'
  readonly #options: ChaserOptions
  readonly #tasks: TaskRepo
  readonly #drafts: DraftRepo
  readonly #floor: number
  readonly #now: () => Date

  constructor(options: ChaserOptions) {
    this.#options = options
    this.#tasks = new TaskRepo(options.db)
    this.#drafts = new DraftRepo(options.db)
    this.#floor = options.confidenceFloor ?? DEFAULT_CONFIDENCE_FLOOR
    this.#now = options.now ?? (() => new Date())
  }

  prepare(id: string): TaskToChase | null {
    const { db } = this.#options
    const task = this.#tasks.byId(id)
    if (!task?.owner || !task.due_at || !task.thread_id) return null
    const { title, owner, due_at: dueAt, thread_id: threadId } = task
    const messages = newestThreadMessages(db, threadId)
    const thread = messages.length > 0 ? renderThread(messages) : undefined
    const recipient = addressFor(owner, messages)
    return {
      id,
      threadId,
      searchText: [title, owner, thread?.searchText ?? ''].join(' '),
      chars: thread?.text.length ?? 0,
      target: { title, owner, recipient, dueAt, daysLate: daysLate(dueAt, this.#now()), thread },
      revision: threadMessageRevision(db, threadId),
    }
  }

  /** It stays as it is. */
  setAside(): void {}

  nothingToAsk(id: string): string {
    return `Task ${id} has nobody to chase or no date to chase against.`
  }

  ask(tasks: readonly TaskToChase[], context: PromptContext, isSingle: boolean): Promise<InferenceResult> {
    const targets = tasks.map(({ target }) => target)
    const now = this.#now()
    return this.#options.provider.complete({
      system: buildChaserPrompt({ ...context, profile: this.#options.profile }),
      messages: [
        { role: 'user', content: isSingle ? renderForChasing(targets[0], now) : renderChasingBatch(targets, now) },
      ],
      schema: isSingle ? NUDGE_SCHEMA : NUDGE_BATCH_SCHEMA,
      schemaName: isSingle ? 'draft_nudge' : 'draft_nudges',
      maxTokens: isSingle ? 700 : 300 + 350 * tasks.length,
      cachePrefix: true,
    })
  }

  entriesOf(value: unknown, count: number): ReadonlyMap<number, unknown> {
    return indexByTask((value as { nudges?: unknown } | null)?.nudges, count)
  }

  commit(asked: TaskToChase, entry: unknown, call: CallFacts): ChasedTask | null {
    const { db } = this.#options
    const { id: taskId, threadId, target, revision } = asked
    const verdict = readVerdict(entry)
    const isBelowFloor = verdict.confidence < this.#floor
    const isWritten = verdict.shouldNudge && !isBelowFloor
    const outcome = { taskId, title: target.title, owner: target.owner, costCents: call.costCents }
    return db.transaction(() => {
      if (!threadMessageRevisionIsCurrent(db, threadId, revision)) return null
      const task = this.#tasks.byId(taskId)
      const isStillOwed = task?.completed_at === null && task.owner === target.owner && task.due_at === target.dueAt
      if (!isStillOwed) return { ...outcome, nudged: false, skipped: 'the task was finished or changed meanwhile' }
      if (isWritten) {
        this.#write(asked, verdict, call)
        return { ...outcome, nudged: true }
      }
      const skipped = skipReason(verdict, {
        isBelowFloor: verdict.shouldNudge,
        floor: this.#floor,
        otherwise: 'the agent judged this did not need chasing',
      })
      this.#skip(asked, verdict, skipped, call)
      return { ...outcome, nudged: false, skipped }
    })()
  }

  #write({ id: taskId, threadId, target }: TaskToChase, verdict: NudgeVerdict, call: CallFacts): void {
    const { journal } = this.#options
    const { title, owner, recipient, dueAt, daysLate } = target
    const { intent, body, confidence } = verdict
    const { memoryUsed, model, provider } = call
    const superseded = this.#drafts.liveFor(threadId, 'nudge')
    const draftId = this.#drafts.create({
      threadId,
      kind: 'nudge',
      to: [recipient],
      bodyText: body,
      intent: intent || undefined,
    })
    const previousStatus = this.#tasks.markNudgeQueued(taskId)?.previousStatus
    const late = daysLate > 0 ? lateness(daysLate) : 'due today'
    const actionId = journal.record({
      agent: this.id,
      type: CHASER_ACTION_NUDGE,
      targetKind: 'draft',
      targetId: draftId,
      summary: `Queued a nudge to ${owner} on "${clipped(title, 46)}" — ${late}`,
      payload: {
        taskId,
        threadId,
        owner,
        dueAt,
        daysLate,
        intent,
        bodyChars: body.length,
        memoryUsed,
        model,
        provider,
      },
      inverse: { draftId, taskId, previousStatus },
      confidence,
    })
    this.#drafts.setActionId(draftId, actionId)
    if (!superseded) return
    journal.record({
      agent: this.id,
      type: CHASER_ACTION_SKIP,
      targetKind: 'draft',
      targetId: superseded.id,
      summary: `Replaced an earlier nudge on "${clipped(title, 46)}"`,
      payload: { supersededId: superseded.id, byDraftId: draftId },
      reversible: false,
    })
  }

  #skip(
    { id: taskId, target }: TaskToChase,
    verdict: NudgeVerdict,
    reason: string,
    { model, provider }: CallFacts,
  ): void {
    this.#options.journal.record({
      agent: this.id,
      type: CHASER_ACTION_SKIP,
      targetKind: 'task',
      targetId: taskId,
      summary: `Did not chase "${clipped(target.title, 46)}" — ${clipped(reason, 70)}`,
      payload: {
        ...skipPayload(verdict, { isWanted: verdict.shouldNudge, floor: this.#floor }),
        owner: target.owner,
        model,
        provider,
      },
      reversible: false,
    })
  }
}

function readVerdict(answer: unknown): NudgeVerdict {
  const { should_nudge } = (answer ?? {}) as Readonly<Record<string, unknown>>
  const written = readWrittenAnswer(answer)
  return { ...written, shouldNudge: should_nudge === true && written.body !== '' }
}
