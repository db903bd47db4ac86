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
