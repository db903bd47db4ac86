import type Database from 'better-sqlite3-multiple-ciphers'

/**
 * Indexes that hold nothing of their own, so they are no part of the numbered schema. Change one here, and every store has
 * it so after its next opening. Their names begin with `speed_`. Queries that name one (`INDEXED BY`) fail without it.
 */
const SPEED_INDEXES = [
  // The rows of `message` are wide. This holds what lists of conversations are filtered, grouped and sorted by, and who
  // wrote on a thread last.
  `CREATE INDEX speed_message_list
    ON message (thread_id, received_at, is_read, has_attachments, is_from_me, from_name, from_address, subject, id,
                account_id, deleted_at)
    WHERE deleted_at IS NULL`,

  // The newest messages of all threads.
  `CREATE INDEX speed_message_dates
    ON message (received_at DESC, thread_id, id, is_read, has_attachments, account_id, deleted_at)
    WHERE deleted_at IS NULL`,

  // What the user wrote, which is what the Learner reads.
  `CREATE INDEX speed_sent_mail
    ON message (received_at, account_id)
    WHERE is_from_me = 1 AND deleted_at IS NULL AND body_text <> ''`,

  // How much came in since the morning's brief was written, which its screen asks again and again.
  `CREATE INDEX speed_message_arrival
    ON message (ingested_at)
    WHERE is_from_me = 0 AND deleted_at IS NULL`,

  // The agents take up the threads of the last weeks, the newest first.
  `CREATE INDEX speed_thread_activity
    ON thread (last_message_at)`,

  // Before each change of the mailbox it is asked whether there is a message without them, unless it has left.
  `CREATE INDEX speed_lasting_identity
    ON provider_message_identity (message_id)
    WHERE is_current = 1 AND id_format = 'rest-immutable'`,
  `CREATE INDEX speed_complete_locations
    ON message_cache_state (message_id)
    WHERE memberships_complete = 1`,

  `CREATE INDEX speed_message_deleted
    ON message (id)
    WHERE deleted_at IS NOT NULL`,

  // What Triage counts.
  `CREATE INDEX speed_triage_queues
    ON speed_triage (attention, category, is_shown, snoozed_until)`,

  // The order in which the agents take up what asks for something.
  `CREATE INDEX speed_triage_work
    ON speed_triage (safety DESC, urgency_score DESC, last_message_at DESC, thread_rowid DESC, id, category, account_id)
    WHERE attention = 1`,

  // The order in which Triage lists what needs nothing, which most threads don't.
  `CREATE INDEX speed_triage_handled
    ON speed_triage (urgency_score DESC, last_message_at DESC, classification_id, category, snoozed_until)
    WHERE attention = 2 AND is_shown = 1`,

  // Undoing a classification looks for the one that it replaced.
  `CREATE INDEX speed_classification_superseded
    ON classification (superseded_by)
    WHERE superseded_by IS NOT NULL`,

  // There are few of them, and every task asks whether its thread is one.
  `CREATE INDEX speed_classification_safety
    ON classification (thread_id)
    WHERE superseded_by IS NULL AND safety = 1`,

  // What each agent did, and what it looked at, today and last.
  `CREATE INDEX speed_action_agent
    ON action (agent, created_at)`,
  `CREATE INDEX speed_classification_agent
    ON classification (agent, created_at)`,
  `CREATE INDEX speed_scan_agent
    ON agent_scan (agent, scanned_at)`,

  // Few threads have something of the user's to undo, and every row that stands for one asks.
  `CREATE INDEX speed_action_undoable
    ON action (target_id, created_at)
    WHERE target_kind = 'thread' AND agent IN ('system', 'vesk') AND inverse_payload IS NOT NULL AND undone_at IS NULL`,

  // Before the Tasker writes down what it found on a thread, it looks up what it has made there.
  `CREATE INDEX speed_tasks_made
    ON action (json_extract(payload, '$.threadId'))
    WHERE type = 'task.create' AND json_valid(payload)`,

  // How many mails and threads there are, which the window asks after each change.
  `CREATE INDEX speed_thread_sizes
    ON thread (tracked, hidden_at, message_count)`,

  // Each list of mail asks of its threads whether they bear one of these marks, and most don't.
  `CREATE INDEX speed_thread_hidden
    ON thread (id)
    WHERE hidden_at IS NOT NULL`,
  `CREATE INDEX speed_thread_marked_unread
    ON thread (id)
    WHERE marked_unread_at IS NOT NULL`,
  `CREATE INDEX speed_thread_untracked
    ON thread (id)
    WHERE tracked = 0`,

  // The names under which threads are filed. The Sorter asks for them with each thread.
  `CREATE INDEX speed_thread_branch
    ON thread (branch)
    WHERE branch IS NOT NULL AND hidden_at IS NULL`,
  `CREATE INDEX speed_thread_vendor
    ON thread (vendor)
    WHERE vendor IS NOT NULL AND hidden_at IS NULL`,

  // Most drafts were sent or discarded long ago. All are counted again and again, and their rows hold their texts.
  `CREATE INDEX speed_compose_counts
    ON compose_draft (state, origin, revised, mode)`,

  // Most threads have no draft that waits for the user, and many lists ask each thread for it.
  `CREATE INDEX speed_draft_live
    ON draft (thread_id, created_at)
    WHERE state IN ('pending', 'editing', 'approved')`,
]

export function updateSpeedIndexes(db: Database.Database): void {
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
