import { randomUUID } from 'node:crypto'
import { addDays, DEADLINE_END_SQL, localDay, mondayOf } from '../../days.ts'
import type { Db } from '../../db/store.ts'
import { fromNewestMessage, partyOf } from '../mail/newest-message.ts'
import {
  type ClassificationRow,
  type NewClassification,
  statusFor,
  type ThreadStatus,
  type TriageCategory,
} from './classification.ts'
import { lastUndoable } from './last-undoable.ts'

export type Verdict = 'good' | 'wrong'

export interface QueueRow {
  readonly threadId: string
  readonly subject: string | null
  /** Of the newest message: its sender or, where that is the user, its first recipient. */
  readonly fromName: string | null
  readonly fromAddress: string | null
  readonly latestMessageId: string | null
  readonly isFromMe: number | null
  readonly messageCount: number
  readonly lastMessageAt: string | null
  readonly urgencyScore: number
  readonly category: TriageCategory
  readonly confidence: number
  readonly reasoning: string | null
  readonly held: number
  readonly safety: number
  readonly deadlineAt: string | null
  readonly classificationId: string
  readonly actionId: string | null
  /** The judgement, or what the user has done to the thread since. */
  readonly undoableActionId: string | null
  readonly verdict: Verdict | null
}

/** A held thread counts as held only, so `all` is the sum of the others. */
export interface TriageCounts extends Readonly<Record<TriageCategory, number>> {
  readonly held: number
  readonly all: number
}

export interface TriageDetails {
  readonly withDeadline: number
  readonly quiet: number
}

interface ThreadMarks {
  readonly status: ThreadStatus
  readonly snoozed_until: string | null
  readonly hidden_at: string | null
  readonly marked_unread_at: string | null
}

/** On the day `@today`. A thread whose mail was deleted elsewhere has no message left. */
const IN_FRONT_OF_THE_USER = `
  thread.message_count > 0 AND thread.hidden_at IS NULL AND thread.status <> 'completed'
  AND (thread.snoozed_until IS NULL OR thread.snoozed_until <= @today)`

/** The same of the judgements that the store keeps in `speed_triage`. */
const IN_TRIAGE = 'is_shown = 1 AND (snoozed_until IS NULL OR snoozed_until <= @today)'

/**
 * Held threads, then work by its deadline, then work without one, then what is handled. The screen puts what it gets into the
 * same order once more (`spine.ts`).
 */
const BY_ATTENTION = 'attention, due NULLS LAST, urgency DESC, latest DESC, classificationId'

/** What the agents think of each thread, what the user makes of it, and what the user thinks of the agents. */
export class TriageRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** Takes the place of the thread's current classification. A held one leaves the thread where it is. */
  classify(input: NewClassification): { id: string; supersededId: string | null } {
    const insert = this.#db.prepare(`
      INSERT INTO classification (id, thread_id, agent, urgency_score, category, confidence, reasoning, held, deadline_at,
                                  action_id, created_at, safety)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
    `)
    const supersede = this.#db.prepare('UPDATE classification SET superseded_by = ? WHERE id = ?')
    const id = randomUUID()
    return this.#db.transaction(() => {
      const supersededId = this.current(input.threadId)?.id ?? null
      insert.run(
        id,
        input.threadId,
        input.agent ?? 'reviewer',
        Math.round(input.urgencyScore),
        input.category,
        input.confidence,
        input.reasoning ?? null,
        input.held ? 1 : 0,
        input.deadlineAt ?? null,
        input.actionId ?? null,
        new Date().toISOString(),
        input.safety ? 1 : 0,
      )
      if (supersededId) supersede.run(id, supersededId)
      if (!input.held) this.#file(input.threadId, input.category)
      return { id, supersededId }
    })()
  }

  /** The journal entry can only be written after the classification that it names. */
  setActionId(classificationId: string, actionId: string): void {
    this.#db.prepare('UPDATE classification SET action_id = ? WHERE id = ?').run(actionId, classificationId)
  }

  /**
   * Undoes a classification: the one before it is current again. If it was no longer current itself, a later judgement
   * or new mail has settled where the thread belongs, and that stays.
   */
  unclassify(classificationId: string): void {
    const remove = this.#db.prepare('DELETE FROM classification WHERE id = ?')
    const closeGap = this.#db.prepare(`
      UPDATE classification SET superseded_by = CASE WHEN @successor = @removed THEN id ELSE @successor END
       WHERE superseded_by = @removed AND id <> @removed
    `)
    this.#db.transaction(() => {
      const removed = this.byId(classificationId)
      if (!removed) return
      if (removed.superseded_by !== null) {
        closeGap.run({ removed: removed.id, successor: removed.superseded_by })
        remove.run(removed.id)
      } else {
        remove.run(removed.id) // the foreign key clears the link of the one before it
        const isClosed = this.isCompleted(removed.thread_id) // by the user, since then
        this.#file(removed.thread_id, this.current(removed.thread_id)?.category ?? null)
        if (isClosed) this.complete(removed.thread_id)
      }
    })()
  }

  /** Returns null when there was nothing to complete. */
  complete(threadId: string): { previousStatus: ThreadStatus } | null {
    const thread = this.#marks(threadId)
    if (!thread || thread.status === 'completed') return null
    this.#db.prepare(`UPDATE thread SET status = 'completed' WHERE id = ?`).run(threadId)
    return { previousStatus: thread.status }
  }

  isCompleted(threadId: string): boolean {
    return this.#marks(threadId)?.status === 'completed'
  }

  /** Neither closed nor hidden nor snoozed. */
  isInFront(threadId: string, today = localDay(new Date())): boolean {
    const inFront = this.#db.prepare(`SELECT 1 FROM thread WHERE id = @threadId AND ${IN_FRONT_OF_THE_USER}`)
    return inFront.get({ threadId, today }) !== undefined
  }

  reopen(threadId: string, status: ThreadStatus): void {
    this.#db.prepare('UPDATE thread SET status = ? WHERE id = ?').run(status, threadId)
  }

  /** Somebody else has written on the thread after that time. */
  isAnswered(threadId: string, since: string): boolean {
    const answer = this.#db.prepare(`
      SELECT 1 FROM message WHERE thread_id = ? AND deleted_at IS NULL AND is_from_me = 0 AND received_at > ?
    `)
    return answer.get(threadId, since) !== undefined
  }

  /** The thread comes back on the day. */
  snooze(threadId: string, day: string): { previousSnoozedUntil: string | null } | null {
    const thread = this.#marks(threadId)
    if (!thread) return null
    this.setSnooze(threadId, day)
    return { previousSnoozedUntil: thread.snoozed_until }
  }

  /** Also on the day on which it comes back, and after. New mail ends it. */
  isSnoozed(threadId: string): boolean {
    return typeof this.#marks(threadId)?.snoozed_until === 'string'
  }

  setSnooze(threadId: string, day: string | null): void {
    this.#db.prepare('UPDATE thread SET snoozed_until = ? WHERE id = ?').run(day, threadId)
  }

  /** Null shows the thread again. Returns null when it is hidden, or shown, already, or when there is no such thread. */
  hide(threadId: string, at: string | null): { previousHiddenAt: string | null } | null {
    const thread = this.#marks(threadId)
    if (!thread || (thread.hidden_at === null) === (at === null)) return null
    this.setHidden(threadId, at)
    return { previousHiddenAt: thread.hidden_at }
  }

  setHidden(threadId: string, at: string | null): void {
    this.#db.prepare('UPDATE thread SET hidden_at = ? WHERE id = ?').run(at, threadId)
  }

  hiddenCount(): number {
    return this.#db.prepare<[], number>('SELECT count(*) FROM thread WHERE hidden_at IS NOT NULL').pluck().get() ?? 0
  }

  /** Returns how many threads came back. */
  restoreAllHidden(): number {
    return this.#db.prepare('UPDATE thread SET hidden_at = NULL WHERE hidden_at IS NOT NULL').run().changes
  }

  /** Marks the thread here only, not in the mailbox. Null takes the mark away. Returns null as `hide` does. */
  markUnread(threadId: string, at: string | null): { previousMarkedUnreadAt: string | null } | null {
    const thread = this.#marks(threadId)
    if (!thread || (thread.marked_unread_at === null) === (at === null)) return null
    this.setMarkedUnread(threadId, at)
    return { previousMarkedUnreadAt: thread.marked_unread_at }
  }

  setMarkedUnread(threadId: string, at: string | null): void {
    this.#db.prepare('UPDATE thread SET marked_unread_at = ? WHERE id = ?').run(at, threadId)
  }

  byId(classificationId: string): ClassificationRow | null {
    const byId = this.#db.prepare<[string], ClassificationRow>('SELECT * FROM classification WHERE id = ?')
    return byId.get(classificationId) ?? null
  }

  current(threadId: string): ClassificationRow | null {
    const current = this.#db.prepare<[string], ClassificationRow>(`
      SELECT * FROM classification
       WHERE thread_id = ? AND superseded_by IS NULL
       ORDER BY created_at DESC, rowid DESC
       LIMIT 1
    `)
    return current.get(threadId) ?? null
  }

  /** What needs the user most comes first. With a category, without the threads that are only guessed to be in it. */
  queue(filter: { category?: TriageCategory; today?: string; limit?: number } = {}): QueueRow[] {
    const { category, today = localDay(new Date()), limit = 100 } = filter
    const wanted = `${IN_TRIAGE} ${category ? 'AND category = @category AND attention IN (1, 2)' : ''}`
    // The order is found among narrow rows, and of what is handled, which is nearly all, in an index that has it. Only the
    // rows that are shown get their texts and senders.
    const queue = this.#db.prepare<unknown[], QueueRow>(`
      WITH shown AS (
        SELECT * FROM (
          SELECT classification_id AS classificationId, attention, iif(attention = 1, ${DEADLINE_END_SQL}, NULL) AS due,
                 urgency_score AS urgency, last_message_at AS latest
            FROM speed_triage
           WHERE attention < 2 AND ${wanted}
           ORDER BY ${BY_ATTENTION}
           LIMIT @limit
        )
        UNION ALL
        SELECT * FROM (
          SELECT classification_id, attention, NULL, urgency_score, last_message_at
            FROM speed_triage INDEXED BY speed_triage_handled
           WHERE attention = 2 AND ${wanted}
           ORDER BY urgency_score DESC, last_message_at DESC, classification_id
           LIMIT @limit
        )
         ORDER BY ${BY_ATTENTION}
         LIMIT @limit
      )
      SELECT thread.id AS threadId, thread.subject,
             ${fromNewestMessage(partyOf('name'), 'thread.id')} AS fromName,
             ${fromNewestMessage(partyOf('address'), 'thread.id')} AS fromAddress,
             ${fromNewestMessage('id', 'thread.id')} AS latestMessageId,
             ${fromNewestMessage('is_from_me', 'thread.id')} AS isFromMe,
             thread.message_count AS messageCount, thread.last_message_at AS lastMessageAt,
             classification.urgency_score AS urgencyScore, classification.category, classification.confidence,
             classification.reasoning, classification.held, classification.safety,
             classification.deadline_at AS deadlineAt, classificationId, classification.action_id AS actionId,
             ${lastUndoable('thread.id', 'classification.action_id')} AS undoableActionId,
             (SELECT verdict FROM feedback WHERE feedback.action_id = classification.action_id) AS verdict
        FROM shown
        JOIN classification ON classification.id = classificationId
        JOIN thread ON thread.id = classification.thread_id
       ORDER BY ${BY_ATTENTION}
    `)
    return queue.all({ category, today, limit })
  }

  counts(today = localDay(new Date())): TriageCounts {
    const counts = this.#db.prepare<unknown[], { category: TriageCategory; isHeld: number; threads: number }>(`
      SELECT category, attention = 0 AS isHeld, count(*) AS threads
        FROM speed_triage
       WHERE ${IN_TRIAGE}
       GROUP BY attention, category
    `)
    const total = { needs_decision: 0, needs_reply: 0, waiting: 0, fyi: 0, untracked: 0, held: 0, all: 0 }
    for (const { category, isHeld, threads } of counts.all({ today })) {
      total[isHeld ? 'held' : category] += threads
      total.all += threads
    }
    return total
  }

  /** How many of the current judgements were made since then, wherever their threads are now. */
  judgedSince(instant: Date): number {
    const count = this.#db.prepare<[string], number>(
      'SELECT count(*) FROM classification WHERE superseded_by IS NULL AND created_at >= ?',
    )
    return count.pluck().get(instant.toISOString()) ?? 0
  }

  /** Of the threads that `counts` counts under the category: those with a deadline, and those quiet since the time. */
  details(category: TriageCategory, quietSince: string, today = localDay(new Date())): TriageDetails {
    const details = this.#db.prepare<unknown[], TriageDetails>(`
      SELECT count(${DEADLINE_END_SQL}) AS withDeadline,
             count(*) FILTER (WHERE last_message_at < @quietSince) AS quiet
        FROM speed_triage
       WHERE attention IN (1, 2) AND category = @category AND ${IN_TRIAGE}
    `)
    return details.get({ category, quietSince, today }) as TriageDetails // an aggregate always has its one row
  }

  /** Takes the place of an earlier verdict on the action. */
  recordFeedback(actionId: string, verdict: Verdict, note?: string): string {
    const insert = this.#db.prepare(
      'INSERT INTO feedback (id, action_id, verdict, note, created_at) VALUES (?, ?, ?, ?, ?)',
    )
    const id = randomUUID()
    this.#db.transaction(() => {
      this.#db.prepare('DELETE FROM feedback WHERE action_id = ?').run(actionId)
      insert.run(id, actionId, verdict, note ?? null, new Date().toISOString())
    })()
    return id
  }

  feedbackFor(actionId: string): { verdict: Verdict; note: string | null } | null {
    const feedback = this.#db.prepare<[string], { verdict: Verdict; note: string | null }>(
      'SELECT verdict, note FROM feedback WHERE action_id = ?',
    )
    return feedback.get(actionId) ?? null
  }

  /** By action. Those that nobody has judged are not there. */
  verdicts(actionIds: readonly string[]): Map<string, Verdict> {
    const verdicts = this.#db.prepare<[string], [string, Verdict]>(`
      SELECT action_id, verdict FROM feedback WHERE action_id IN (SELECT value FROM json_each(?))
    `)
    return new Map(verdicts.raw().all(JSON.stringify(actionIds)))
  }

  /** The share of the agent's judged actions that the user found good. Null while none was judged. */
  agreement(agent: string, days = 30): { rate: number | null; judged: number } {
    // CROSS keeps the order of the two: an agent has many thousand actions.
    const agreement = this.#db.prepare<[string, string], { rate: number | null; judged: number }>(`
      SELECT avg(feedback.verdict = 'good') AS rate, count(*) AS judged
        FROM feedback CROSS JOIN action ON action.id = feedback.action_id
       WHERE action.agent = ? AND feedback.created_at >= ?
    `)
    const since = new Date(Date.now() - days * 86_400_000).toISOString()
    return agreement.get(agent, since) as { rate: number | null; judged: number } // an aggregate always has its one row
  }

  #marks(threadId: string): ThreadMarks | null {
    const marks = this.#db.prepare<[string], ThreadMarks>(
      'SELECT status, snoozed_until, hidden_at, marked_unread_at FROM thread WHERE id = ?',
    )
    return marks.get(threadId) ?? null
  }

  /** Null: nobody has judged the thread, and it waits for the Reviewer. */
  #file(threadId: string, category: TriageCategory | null): void {
    this.#db
      .prepare('UPDATE thread SET tracked = ?, status = ? WHERE id = ?')
      .run(category ? 1 : 0, category ? statusFor[category] : 'active', threadId)
  }
}

/** The next day, or the next Monday after today. */
export function snoozeDay(preset: 'tomorrow' | 'next-week', today: string): string {
  return preset === 'tomorrow' ? addDays(today, 1) : addDays(mondayOf(today), 7)
}
