import type { Db } from './store.ts'

/**
 * Indexes that make reads faster and nothing else, so they are no part of the numbered schema. Change one here, and
 * every store has it so after its next opening. Their names begin with `speed_`.
 */
const SPEED_INDEXES = [
  // The rows of `message` are wide. This holds what lists of conversations are grouped and sorted by.
  `CREATE INDEX speed_message_list
    ON message (account_id, thread_id, received_at, is_read, has_attachments, from_name, from_address, subject, id)
    WHERE deleted_at IS NULL`,

  // Who wrote on a thread, and when. Lists of threads, tasks and drafts ask it for each row.
  `CREATE INDEX speed_message_senders
    ON message (thread_id, received_at, is_from_me, from_name, from_address, deleted_at)
    WHERE deleted_at IS NULL`,

  // Triage, the Board and the agents' queues pick from the current classifications, whatever their number.
  `CREATE INDEX speed_classification_current
    ON classification (category, held, thread_id, urgency_score, deadline_at, safety, id, action_id, superseded_by)
    WHERE superseded_by IS NULL`,

  // Undoing a classification looks for the one that it replaced.
  `CREATE INDEX speed_classification_superseded
    ON classification (superseded_by)
    WHERE superseded_by IS NOT NULL`,

  // There are few of them, and every task asks whether its thread is one.
  `CREATE INDEX speed_classification_safety
    ON classification (thread_id)
    WHERE superseded_by IS NULL AND safety = 1`,

  // Most threads have no draft that waits for the user, and many lists ask each thread for it.
  `CREATE INDEX speed_draft_live
    ON draft (thread_id, created_at)
    WHERE state IN ('pending', 'editing', 'approved')`,
]

export function updateSpeedIndexes(db: Db): void {
  // The engine keeps the text of each statement as it stands above.
  const present = db
    .prepare<[], { name: string; sql: string }>(
      `SELECT name, sql FROM sqlite_master WHERE type = 'index' AND name GLOB 'speed_*'`,
    )
    .all()
  for (const { name, sql } of present) {
    if (!SPEED_INDEXES.includes(sql)) db.exec(`DROP INDEX ${name}`)
  }
  for (const sql of SPEED_INDEXES) {
    if (!present.some((index) => index.sql === sql)) db.exec(sql)
  }
}
