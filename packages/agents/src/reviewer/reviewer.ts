import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import type { TriageCategory } from '@tolvane/core/repos/agents/classification.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { withdrawUnwanted } from '@tolvane/core/repos/compose/withdrawn-drafts.ts'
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
import { latestInboundSender } from '../thread/thread-messages.ts'
import { threadMessageRevisionIsCurrent } from '../thread/thread-revision.ts'
import { readJudgement } from './judgement.ts'
import { ProviderReviewerInference, type ReviewerInference } from './reviewer-inference.ts'
import type { NotificationRule } from './reviewer-prompt.ts'

const REVIEWER_ACTION_CLASSIFY = 'classify'
const REVIEWER_ACTION_HOLD = 'hold'

export interface ReviewerOptions extends AgentOptions {
  /** Judges the threads in place of the provider alone. */
  readonly inference?: ReviewerInference
  readonly onProgress?: (progress: BatchProgress) => void
  readonly notificationRules?: readonly NotificationRule[]
}

/** One thread that was judged, for whoever tells the user of it. */
export interface ReviewedThread extends ItemOutcome {
  readonly threadId: string
  readonly subject: string | null
  readonly held: boolean
  readonly safety: boolean
  readonly urgencyScore: number
  /** The state of the conversation that was judged. */
  readonly messageRevision: string
  readonly latestInboundSender: string | null
  readonly reasoning: string
  readonly matchedNotificationRuleIds: readonly string[]
}

export interface ReviewResult extends Omit<AgentPassResult<ReviewedThread>, 'outcomes'> {
  readonly reviewed: number
  readonly held: number
  readonly threads: readonly ReviewedThread[]
}

/** Judges how much each conversation with new mail needs the user. */
export class Reviewer implements AgentWork<AskedThread, ReviewedThread> {
  readonly id = 'reviewer'
  readonly noun = 'thread'
  readonly #options: ReviewerOptions
  readonly #inference: ReviewerInference
  readonly #confidenceFloor: number
  readonly #notificationRules: readonly NotificationRule[]
  readonly #mail: MailRepo
  readonly #triage: TriageRepo

  constructor(options: ReviewerOptions) {
    const { db, provider, inference = new ProviderReviewerInference(provider) } = options
    this.#options = options
    this.#inference = inference
    this.#confidenceFloor = options.confidenceFloor ?? DEFAULT_CONFIDENCE_FLOOR
    this.#notificationRules = options.notificationRules ?? []
    this.#mail = new MailRepo(db)
    this.#triage = new TriageRepo(db)
  }

  static registerUndo(journal: Journal, db: Db): void {
    const undo = (inverse: unknown) => {
      const { classificationId } = inverse as { classificationId?: string }
      if (classificationId) new TriageRepo(db).unclassify(classificationId)
    }
    journal.register(REVIEWER_ACTION_CLASSIFY, (_, inverse) => undo(inverse))
    journal.register(REVIEWER_ACTION_HOLD, (_, inverse) => undo(inverse))
  }

  run(limit = 25): Promise<ReviewResult> {
    return this.#pass(this.#mail.unclassifiedThreads(limit))
  }

  /** Those of the threads that still wait to be judged. */
  runThreads(threadIds: readonly string[]): Promise<ReviewResult> {
    return this.#pass(stillQueued(threadIds, this.#mail.unclassifiedThreads(-1)))
  }

  reviewThread(threadId: string): Promise<ReviewedThread> {
    return new AgentPass(this.#options.db, this).one(threadId)
  }

  async #pass(threads: readonly QueuedThread[]): Promise<ReviewResult> {
    const { db, batchSize = 5, onProgress } = this.#options
    const { outcomes, ...result } = await threadPass(db, this, threads, { batchSize, onProgress })
    return { reviewed: outcomes.length, held: outcomes.filter(({ held }) => held).length, threads: outcomes, ...result }
  }

  prepare(id: string): AskedThread | null {
    return askedThread(this.#options.db, id)
  }

  /** The queue holds no such thread, so one that is asked for alone is a fault to be told. */
  setAside(id: string, isAlone: boolean): void {
    if (isAlone) throw new Error(this.nothingToAsk(id))
  }

  nothingToAsk(id: string): string {
    return `Thread ${id} has no live messages to review.`
  }

  ask(asked: readonly AskedThread[], context: PromptContext, single: boolean): Promise<InferenceResult> {
    return this.#inference.infer({
      threads: asked.map(({ thread }) => thread),
      context: { ...context, profile: this.#options.profile, notificationRules: this.#notificationRules },
      now: this.#options.now?.() ?? new Date(),
      confidenceFloor: this.#confidenceFloor,
      single,
    })
  }

  entriesOf(value: unknown, count: number): ReadonlyMap<number, unknown> {
    return indexByThread((value as { classifications?: unknown } | null)?.classifications, count)
  }

  commit(asked: AskedThread, entry: unknown, call: CallFacts): ReviewedThread | null {
    const { db, journal } = this.#options
    const { id: threadId, thread, revision } = asked
    const judgement = readJudgement(entry, this.#notificationRules)
    const held = judgement.confidence < this.#confidenceFloor
    const { urgency_score: urgencyScore, category, confidence, reasoning, safety } = judgement
    return db.transaction(() => {
      if (!threadMessageRevisionIsCurrent(db, threadId, revision)) return null
      const wasClosed = this.#triage.isCompleted(threadId) // by the user, while the model thought
      const { id: classificationId, supersededId } = this.#triage.classify({
        threadId,
        urgencyScore,
        category,
        confidence,
        reasoning,
        held,
        deadlineAt: judgement.reply_by,
        safety,
      })
      if (wasClosed) this.#triage.complete(threadId)
      if (!held && !wantsReply(category)) withdrawUnwanted(db, threadId)
      const { memoryUsed, model, provider, inference, costCents } = call
      const actionId = journal.record({
        agent: this.id,
        type: held ? REVIEWER_ACTION_HOLD : REVIEWER_ACTION_CLASSIFY,
        targetKind: 'thread',
        targetId: threadId,
        summary: held
          ? `Held ${quotedSubject(thread.subject, 60)} — could not classify confidently`
          : `Scored ${quotedSubject(thread.subject, 60)} ${urgencyScore}, marked ${LABELS[category]}`,
        payload: {
          urgencyScore,
          category,
          reasoning,
          safety,
          memoryUsed,
          model,
          provider,
          inference,
          matchedNotificationRuleIds: judgement.matched_notification_rule_ids,
        },
        inverse: { classificationId, supersededId },
        confidence,
      })
      this.#triage.setActionId(classificationId, actionId)
      return {
        threadId,
        subject: thread.subject,
        held,
        safety,
        urgencyScore,
        messageRevision: revision,
        latestInboundSender: latestInboundSender(asked.messages),
        reasoning,
        matchedNotificationRuleIds: judgement.matched_notification_rule_ids,
        costCents,
      }
    })()
  }
}

const wantsReply = (category: TriageCategory) => category === 'needs_decision' || category === 'needs_reply'

const LABELS: Readonly<Record<TriageCategory, string>> = {
  needs_decision: 'needs decision',
  needs_reply: 'needs reply',
  waiting: 'waiting on others',
  fyi: 'FYI',
  untracked: 'untracked',
}
