/*
 * Checks that data from older stores survives the later migrations. Each test has bringForward
 * build a store with only the first steps, fill it with rows of that time and open it with
 * openStore, which applies the rest. The number in a test's name is the count of steps that the
 * old store had. The results are read after all later steps have run, so a new migration that
 * changes one of these tables also changes what is expected here.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { MIGRATIONS } from './migrations.ts'
import { type Db, openStore } from './store.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'migrations-'))
afterAll(() => rmSync(folder, { recursive: true }))

let file = ''
// Each test gets a file of its own, because bringForward creates the tables anew and would fail on
// a store that already has them.
beforeEach(({ task }) => {
  file = path.join(folder, `${task.id}.db`)
})

/** The store as an older build left it, with these rows, opened by this build. */
function bringForward(version: number, rows: string): Db {
  const older = new Database(file)
  // The key has to come before anything else touches the file. openStore below must get the same
  // one, or it cannot read what is written here.
  older.pragma(`key = 'k'`)
  // SQLite leaves foreign keys unchecked unless the connection asks for it. With this on, rows
  // that point to nothing fail here and do not reach the migrations.
  older.pragma('foreign_keys = ON')
  older.exec('CREATE TABLE migration (id INTEGER PRIMARY KEY, name TEXT NOT NULL, applied_at TEXT NOT NULL)')
  // Steps are taken by their place in the list. Each is also recorded in the migration table, so
  // that openStore does not run it a second time, which would fail on tables that exist.
  for (const { id, name, sql } of MIGRATIONS.slice(0, version)) {
    older.exec(sql)
    older.prepare('INSERT INTO migration VALUES (?, ?, ?)').run(id, name, '2025-01-01T00:00:00.000Z')
  }
  // The rows go in after the old steps and before the new ones, so they may use only the columns
  // that the store had at that version.
  older.exec(rows)
  // Closed before openStore opens the same file, so that no second connection stands in the way of
  // the migrations.
  older.close()
  return openStore({ file, key: 'k' })
}

/**
 * Rows come as arrays in column order, so an expectation for SELECT * also pins the number and
 * order of the columns.
 */
const rows = (db: Db, sql: string) => db.prepare<[], unknown[]>(sql).raw().all()

/**
 * Shared by all tests, so it keeps to columns that exist at each version they start from. Parents
 * come before children because of the foreign keys. The two messages differ on purpose: m1 has a
 * folder, body and sender, m2 has none of them.
 */
const MAIL = `
  INSERT INTO account (id, provider, email, connected_at) VALUES
    ('outlook', 'microsoft', 'ana@example.com', 'c'), ('gmail', 'google', 'ana@example.org', 'c');
  INSERT INTO folder (id, account_id, display_name, well_known, delta_link, synced_at) VALUES
    ('sent', 'outlook', 'Sent', 'SentItems', 'cursor', 's'), ('own', 'outlook', 'Projects', NULL, NULL, NULL),
    ('INBOX', 'gmail', 'Inbox', 'inbox', NULL, NULL);
  INSERT INTO thread (id, account_id) VALUES ('t1', 'outlook'), ('t2', 'gmail');
  INSERT INTO message (id, thread_id, account_id, folder_id, subject, body_text, from_name, received_at, ingested_at)
    VALUES ('m1', 't1', 'outlook', 'sent', 'Offer', 'Prices', 'Ana', 'r', 'i1'),
           ('m2', 't2', 'gmail', NULL, 'Lunch', NULL, NULL, 'r', 'i2');
`

test('8: what the agents have read is kept in its new table', () => {
  // Only t1 has been scanned. Its two columns become two rows, one for each agent, and t2 gets no
  // row.
  const db = bringForward(8, `${MAIL} UPDATE thread SET task_scanned_at = 'x', draft_scanned_at = 'y' WHERE id = 't1'`)
  expect(rows(db, 'SELECT * FROM agent_scan ORDER BY agent')).toEqual([
    ['t1', 'drafter', 'y'],
    ['t1', 'tasker', 'x'],
  ])
  db.close()
})

test('10: all stored mail can be searched, and is read again from the start', () => {
  // MAIL already gives one folder a delta link; the UPDATE adds a cursor to both accounts, so that
  // there is something to clear in both tables.
  const db = bringForward(10, `${MAIL} UPDATE account SET sync_cursor = 'cursor'`)
  const found = (word: string) =>
    db
      .prepare('SELECT id FROM message WHERE rowid IN (SELECT rowid FROM message_fts WHERE message_fts MATCH ?)')
      .pluck()
      .all(word)
  // One word each from a subject, a body and a sender, and a subject whose message has neither of
  // the others. Lower case finds them, as the search ignores case.
  expect(['offer', 'prices', 'ana', 'lunch'].map(found)).toEqual([['m1'], ['m1'], ['m1'], ['m2']])
  // UNION drops duplicates, so a single row with null means that no account and no folder has kept
  // a cursor.
  expect(rows(db, 'SELECT sync_cursor FROM account UNION SELECT delta_link FROM folder')).toEqual([[null]])
  db.close()
})

test('19: mail gets its provider identities and locations, and drafts their copies in the composer', () => {
  const db = bringForward(
    19,
    `${MAIL}
    INSERT INTO action (id, agent, type, target_kind, target_id, summary, created_at)
      VALUES ('act', 'drafter', 'draft.write', 'draft', 'd1', '', '');
    INSERT INTO draft (id, thread_id, to_json, subject, body_text, state, kind, action_id, created_at, updated_at)
      VALUES ('d1', 't1', '["a"]', 'S', 'B', 'approved', 'reply', 'act', 'c', 'u'),
             ('d2', 't2', '[]', NULL, 'B', 'editing', 'nudge', NULL, 'c', 'u'),
             ('d3', 't1', '[]', 'S', 'B', 'sent', 'reply', NULL, 'c', 'u');
  `,
  )
  expect(rows(db, 'SELECT * FROM provider_thread_identity ORDER BY thread_id')).toEqual([
    ['t1', 'outlook', 't1'],
    ['t2', 'gmail', 't2'],
  ])
  expect(rows(db, 'SELECT * FROM provider_message_identity ORDER BY message_id')).toEqual([
    ['m1', 'outlook', 'm1', 'rest', 1, 'i1'],
    ['m2', 'gmail', 'm2', 'gmail', 1, 'i2'],
  ])
  // The folder of the Google account becomes a label, those of the Microsoft account folders. The
  // cursor and sync time of "sent" come along in the last two columns.
  expect(rows(db, 'SELECT * FROM mail_location ORDER BY id')).toEqual([
    ['INBOX', 'gmail', 'INBOX', 'label', 'Inbox', null, 'inbox', 1, 1, null, null],
    ['own', 'outlook', 'own', 'folder', 'Projects', null, null, 1, 1, null, null],
    ['sent', 'outlook', 'sent', 'folder', 'Sent', null, 'SentItems', 1, 0, 'cursor', 's'],
  ])
  // m2 had no folder, so it has no location either.
  expect(rows(db, 'SELECT * FROM message_location')).toEqual([['m1', 'sent']])
  expect(rows(db, 'SELECT * FROM message_cache_state ORDER BY message_id')).toEqual([
    ['m1', 1, 0, 1, 'i1'],
    ['m2', 1, 0, 0, 'i2'],
  ])
  // The columns are named here, so that others added later leave this expectation alone.
  const copies = `
    SELECT id, account_id, thread_id, mode, origin, origin_action_id, revised, to_json, subject, body_text, state,
           revision, created_at, updated_at, sent_at
      FROM compose_draft ORDER BY id`
  // An approved draft goes back to editing, a nudge is credited to the chaser, and a missing
  // subject becomes an empty text. The sent draft takes its last update, "u", as the time of
  // sending, and only d2, which was being edited, counts as revised.
  expect(rows(db, copies)).toEqual([
    ['d1', 'outlook', 't1', 'reply', 'drafter', 'act', 0, '["a"]', 'S', 'B', 'editing', 1, 'c', 'u', null],
    ['d2', 'gmail', 't2', 'nudge', 'chaser', null, 1, '[]', '', 'B', 'editing', 1, 'c', 'u', null],
    ['d3', 'outlook', 't1', 'reply', 'drafter', null, 0, '[]', 'S', 'B', 'sent', 1, 'c', 'u', 'u'],
  ])
  db.close()
})

test('22: a draft whose copy was sent waits no longer, and only sound failures are kept', () => {
  // Builds the values of one row, in which only the id, the agent and one number vary, so that
  // each case below shows what sets it apart.
  const failure = (id: string, agent: string, attempted: number) =>
    `('${id}', '${agent}', 'you', 'codex-cli', 'quota', '["t1"]', ${attempted}, 0, 1, 'f', 'l', NULL)`
  const db = bringForward(
    22,
    `${MAIL}
    INSERT INTO draft (id, thread_id, body_text, state, created_at, updated_at)
      VALUES ('d1', 't1', 'B', 'approved', 'c', 'u'), ('d2', 't1', 'B', 'pending', 'c', 'u');
    INSERT INTO compose_draft (id, account_id, mode, origin, state, created_at, updated_at)
      VALUES ('d1', 'outlook', 'reply', 'drafter', 'sent', 'c', 'u'),
             ('d2', 'outlook', 'reply', 'drafter', 'queued', 'c', 'u');
    INSERT INTO agent_failure_history
      VALUES ${failure('f1', 'tasker', 2)}, ${failure('f2', 'vesk', 2)}, ${failure('f3', 'tasker', -1)};
  `,
  )
  // The copy of d1 was sent, so the draft becomes sent too. Its time is set while the migration
  // runs and can only be matched by form. The copy of d2 is merely queued, so that draft keeps its
  // state and its old time.
  expect(rows(db, 'SELECT id, state, updated_at FROM draft ORDER BY id')).toEqual([
    ['d1', 'sent', expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/)],
    ['d2', 'pending', 'u'],
  ])
  // f2 is dropped for its agent and f3 for its negative number. The row that stays has gained two
  // columns after the third, here "queue" and 0.
  expect(rows(db, 'SELECT * FROM agent_failure_history')).toEqual([
    ['f1', 'tasker', 'you', 'queue', 0, 'codex-cli', 'quota', '["t1"]', 2, 0, 1, 'f', 'l', null],
  ])
  db.close()
})
