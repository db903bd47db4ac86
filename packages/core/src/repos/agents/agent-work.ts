import type { Db } from '../../db/store.ts'
import { IN_CONNECTED_MAILBOX } from '../mailbox/accounts.ts'

/**
 * The threads on which the Reviewer has found that something is to be done, for the queues of the agents that do it. Hidden and
 * snoozed ones are among them. The rows are those of `speed_triage`, which have what such a queue asks of a thread.
 */
const WORK = `
  FROM speed_triage AS thread INDEXED BY speed_triage_work
 WHERE attention = 1 AND ${IN_CONNECTED_MAILBOX}`

/** Safety first, then the most urgent, then the latest mail. `isWaiting` is what the agent itself asks of a thread. */
export function threadsWithWork(db: Db, isWaiting: string, limit: number): { id: string; subject: string | null }[] {
  const waiting = db.prepare<[number], { id: string; subject: string | null }>(`
    SELECT id, (SELECT subject FROM thread AS whole WHERE whole.id = thread.id) AS subject
    ${WORK} AND ${isWaiting}
     ORDER BY safety DESC, urgency_score DESC, last_message_at DESC, thread_rowid DESC
     LIMIT ?
  `)
  return waiting.all(limit)
}

export function countThreadsWithWork(db: Db, isWaiting: string): number {
  return db.prepare<[], number>(`SELECT count(*) ${WORK} AND ${isWaiting}`).pluck().get() ?? 0
}
