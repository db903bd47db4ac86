import { createHash } from 'node:crypto'
import type { Db } from '@tolvane/core/db/store.ts'

/**
 * Tells one state of a conversation from another, by all that prompts show of it. Dates can't: mail that comes late may
 * be older than what is there. It reads the whole thread, so ask once before a call and once before its result is
 * written.
 */
export function threadMessageRevision(db: Db, threadId: string): string {
  const live = db.prepare<[string], [rowid: number, ...unknown[]]>(`
    SELECT rowid, id, from_name, from_address, subject, body_text, preview, attachment_text, received_at, is_from_me
      FROM message
     WHERE thread_id = ? AND deleted_at IS NULL
     ORDER BY rowid
  `)
  const digest = createHash('sha256')
  let count = 0
  let last = 0
  for (const row of live.raw().iterate(threadId)) {
    digest.update(JSON.stringify(row))
    last = row[0]
    count++
  }
  return `${last}:${count}:${digest.digest('hex').slice(0, 24)}`
}

/** Ask in the transaction that writes what depends on it. */
export function threadMessageRevisionIsCurrent(db: Db, threadId: string, expected: string): boolean {
  return threadMessageRevision(db, threadId) === expected
}

/** Somebody asked for work on one thread, and new mail made its result worthless. */
export class ThreadChangedDuringInferenceError extends Error {
  override readonly name = 'ThreadChangedDuringInferenceError'
  readonly threadId: string

  constructor(threadId: string) {
    super(
      `Mail changed on thread ${threadId} while the agent was working. No result was saved; run it again against the current conversation.`,
    )
    this.threadId = threadId
  }
}
