/*
 * Ages a store that already holds mail, by plain SQL instead of the repositories. useForYears runs
 * the STEPS in order in one transaction, so either all of that history is there or none of it. The
 * steps build on each other: threads take their status from their classification, and tasks and
 * drafts take theirs from the thread. Choices hang on the rowid and its remainders, which spreads
 * the cases over the mail in fixed shares without a random choice.
 */
import type { Db } from '@tolvane/core/db/store.ts'

/** Long enough for the user to have dealt with what asked something of them. */
const SETTLED_DAYS = 14

/**
 * What years of work have left beside the mail: every thread was judged and filed, many were answered, and what asked for
 * something is done, but for some. What asked for nothing still stands where it was put.
 */
export function useForYears(db: Db): void {
  // A day has 86,400,000 ms. Threads whose last message is older than this moment can count as
  // completed, and newer ones that ask for something stay open.
  const settled = new Date(Date.now() - SETTLED_DAYS * 86_400_000).toISOString()
  db.transaction(() => {
    // The named parameter is bound just for the steps whose text contains it; the others get an
    // empty object.
    for (const step of STEPS) db.prepare(step).run(step.includes('@settled') ? { settled } : {})
  })()
  // Moves the write-ahead log into the database file and cuts the log to nothing. It comes after
  // the transaction because SQLite cannot do a checkpoint inside one that writes.
  db.pragma('wal_checkpoint(TRUNCATE)')
}

/**
 * An SQL expression, not a value: SQLite works it out for each row, so each gets its own 32 hex
 * digits.
 */
const RANDOM_ID = 'lower(hex(randomblob(16)))'
/**
 * Carries its own SQL quotes, as it is pasted into the statements. An apostrophe in the text would
 * end the literal too early.
 */
const REASON = `'They wait for the price of the second delivery, and for the day on which it can leave the yard.'`
/**
 * Eight times 48 characters, so a reply of 384.
 */
const REPLY = `'${'It leaves on Monday, and the papers go with it. '.repeat(8)}'`

/**
 * The order is part of the meaning. Threads without a current classification get one before the
 * classify actions are made from them. The link back to an action looks only at the thread, so it
 * has to come before the sorter adds actions for the same threads. Drafts are copied to
 * compose_draft once they exist, and feedback comes last, on every hundredth action. For the
 * status of a settled thread that asks for something, rowid 151 gives completed, while 150 % 50 =
 * 0 leaves it waiting or awaiting_me.
 */
const STEPS: readonly string[] = [
  `INSERT INTO mail_location (id, account_id, remote_id, kind, display_name, system_role)
   SELECT value, account.id, value, 'folder', value, iif(value = 'archive', 'archive', NULL)
     FROM account, json_each('["archive", "Receipts", "Travel", "Harbour"]')`,

  // Of ten mails from others three were archived, and few were filed.
  `UPDATE message_location
      SET location_id = CASE WHEN rowid % 10 < 3 THEN 'archive' WHEN rowid % 5000 = 4 THEN 'Receipts'
                             WHEN rowid % 500 = 5 THEN 'Travel' WHEN rowid % 50 = 6 THEN 'Harbour' ELSE 'inbox' END
    WHERE location_id = 'inbox'`,

  `UPDATE classification SET created_at = (SELECT last_message_at FROM thread WHERE id = thread_id)`,

  `INSERT INTO classification (id, thread_id, agent, urgency_score, category, confidence, held, created_at)
   SELECT ${RANDOM_ID}, id, 'reviewer', rowid % 100,
          CASE rowid % 8 WHEN 0 THEN 'needs_reply' WHEN 1 THEN 'waiting' WHEN 2 THEN 'untracked' ELSE 'fyi' END, 0.9, 0,
          last_message_at
     FROM thread
    WHERE NOT EXISTS (SELECT 1 FROM classification WHERE thread_id = thread.id AND superseded_by IS NULL)`,

  `INSERT INTO action (id, agent, type, target_kind, target_id, summary, payload, inverse_payload, confidence, created_at)
   SELECT ${RANDOM_ID}, 'reviewer', 'classify', 'thread', thread_id, 'Scored a conversation, and filed it',
          json_object('category', category, 'reasoning', ${REASON}), json_object('classificationId', id), confidence,
          created_at
     FROM classification`,

  `UPDATE classification
      SET reasoning = ${REASON}, deadline_at = iif(rowid % 3, NULL, date(created_at, '+5 days')),
          action_id = (SELECT id FROM action WHERE target_kind = 'thread' AND target_id = thread_id)`,

  `UPDATE thread
      SET tracked = 1,
          branch = coalesce(branch, iif(thread.rowid % 2, 'Branch ' || (thread.rowid % 37), NULL)),
          vendor = iif(thread.rowid % 5, NULL, 'Vendor ' || (thread.rowid % 211)),
          status = CASE WHEN category IN ('fyi', 'untracked') THEN 'active'
                        WHEN last_message_at < @settled AND thread.rowid % 50 THEN 'completed'
                        WHEN category = 'waiting' THEN 'waiting'
                        ELSE 'awaiting_me' END
     FROM classification
    WHERE thread_id = thread.id AND superseded_by IS NULL`,

  `INSERT INTO agent_scan (thread_id, agent, scanned_at)
   SELECT thread.id, value, last_message_at FROM thread, json_each('["sorter", "tasker", "drafter"]')`,

  `INSERT INTO action (id, agent, type, target_kind, target_id, summary, payload, inverse_payload, confidence, created_at)
   SELECT ${RANDOM_ID}, 'sorter', 'route.assign', 'thread', id, 'Filed a conversation under ' || branch,
          json_object('branch', branch), json_object('threadId', id), 0.9, last_message_at
     FROM thread WHERE branch IS NOT NULL`,

  `INSERT INTO task (id, title, thread_id, owner, due_at, status, created_at, completed_at)
   SELECT ${RANDOM_ID}, 'Send them the new dates', id, iif(rowid % 3, 'Ben', NULL), date(last_message_at, '+7 days'),
          iif(status = 'completed', 'done', iif(rowid % 3, 'assigned', 'open')), last_message_at,
          iif(status = 'completed', last_message_at, NULL)
     FROM thread WHERE rowid % 10 = 0 AND status <> 'active'`,

  `INSERT INTO draft (id, thread_id, to_json, subject, body_text, intent, state, created_at, updated_at)
   SELECT ${RANDOM_ID}, id, '[]', subject, ${REPLY}, 'Names the day',
          iif(status = 'completed', iif(rowid % 9, 'sent', 'discarded'), 'pending'), last_message_at, last_message_at
     FROM thread
    WHERE rowid % 3 = 0 AND (status = 'completed' OR status = 'awaiting_me' AND last_message_at >= @settled)`,

  `INSERT INTO compose_draft (id, account_id, thread_id, mode, origin, subject, body_text, state, created_at, updated_at)
   SELECT draft.id, account_id, thread_id, 'reply', 'drafter', coalesce(draft.subject, ''), body_text,
          iif(state = 'pending', 'editing', state), created_at, updated_at
     FROM draft JOIN thread ON thread.id = thread_id`,

  `INSERT INTO feedback (id, action_id, verdict, created_at)
   SELECT ${RANDOM_ID}, id, iif(rowid % 7, 'good', 'wrong'), created_at FROM action WHERE rowid % 100 = 0`,
]
