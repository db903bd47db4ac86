import type { Db } from '@tolvane/core/db/store.ts'
import { parseStored } from '@tolvane/core/stored-json.ts'
import { latestInboundSender, newestThreadMessages } from '../thread/thread-messages.ts'
import { threadMessageRevision } from '../thread/thread-revision.ts'
import type { ReviewedThread } from './reviewer.ts'

interface JudgedRow {
  readonly threadId: string
  readonly subject: string | null
  readonly held: number
  readonly safety: number
  readonly urgencyScore: number
  readonly reasoning: string | null
  readonly payload: string
}

/** The number of the journal's latest entry. */
export function latestEntry(db: Db): number {
  return db.prepare<[], number | null>('SELECT max(rowid) FROM action').pluck().get() ?? 0
}

/**
 * What the Reviewer has judged after that entry of the journal and still stands, but for the threads that the caller knows. For
 * alerts: the application may have ended between a judgement and the alert.
 */
export function reviewedSince(db: Db, entry: number, known: ReadonlySet<string>): ReviewedThread[] {
  const judged = db.prepare<[number], JudgedRow>(`
    SELECT thread.id AS threadId, thread.subject, held, safety, urgency_score AS urgencyScore, reasoning, payload
      FROM action
      JOIN classification ON classification.thread_id = action.target_id AND superseded_by IS NULL
                         AND classification.action_id = action.id
      JOIN thread ON thread.id = classification.thread_id
     WHERE action.rowid > ? AND action.agent = 'reviewer'
     ORDER BY action.rowid
  `)
  return judged
    .all(entry)
    .filter(({ threadId }) => !known.has(threadId))
    .map(({ payload, ...row }) => ({
      ...row,
      held: row.held === 1,
      safety: row.safety === 1,
      reasoning: row.reasoning ?? '',
      messageRevision: threadMessageRevision(db, row.threadId),
      latestInboundSender: latestInboundSender(newestThreadMessages(db, row.threadId)),
      matchedNotificationRuleIds: ruleIdsIn(parseStored(payload)),
      costCents: null,
    }))
}

function ruleIdsIn(payload: unknown): readonly string[] {
  const { matchedNotificationRuleIds: ids } = (payload ?? {}) as { matchedNotificationRuleIds?: unknown }
  return Array.isArray(ids) ? ids.map(String) : [] // older entries have none
}
