import type Database from 'better-sqlite3-multiple-ciphers'

/**
 * The current judgements of all threads that the user isn't done with, with what Triage, the Board and the agents' queues pick
 * and sort them by. Most threads are done with, and no index can hold columns of two tables. Like the indexes for speed it
 * holds nothing of its own: the store itself keeps it, and after a change here it is made anew.
 */
const TABLE = `CREATE TABLE speed_triage (
  id                TEXT NOT NULL, -- the thread's
  thread_rowid      INTEGER NOT NULL,
  account_id        TEXT NOT NULL,
  classification_id TEXT NOT NULL,
  attention         INTEGER NOT NULL, -- 0: held, 1: asks something of somebody, 2: needs nothing
  category          TEXT NOT NULL,
  safety            INTEGER NOT NULL,
  urgency_score     INTEGER NOT NULL,
  deadline_at       TEXT,
  is_shown          INTEGER NOT NULL, -- 0: the thread is hidden, or its mail was deleted
  snoozed_until     TEXT,
  last_message_at   TEXT,
  PRIMARY KEY (id, classification_id)
)`

const OPEN_JUDGEMENTS = `
  SELECT thread.id, thread.rowid, account_id, classification.id,
         CASE WHEN held THEN 0 WHEN category IN ('fyi', 'untracked') THEN 2 ELSE 1 END,
         category, safety, urgency_score, deadline_at,
         message_count > 0 AND hidden_at IS NULL, snoozed_until, last_message_at
    FROM thread JOIN classification ON classification.thread_id = thread.id AND superseded_by IS NULL
   WHERE status <> 'completed'`

const TRIGGERS = [
  // Each write of a mail writes its thread, too, and most mail was known.
  renewing(
    'thread',
    'new.id',
    `UPDATE ON thread
      WHEN (old.status, old.message_count, old.hidden_at, old.snoozed_until, old.last_message_at)
        IS NOT (new.status, new.message_count, new.hidden_at, new.snoozed_until, new.last_message_at)`,
  ),
  renewing('judged', 'new.thread_id', 'INSERT ON classification'),
  renewing('rejudged', 'new.thread_id', 'UPDATE ON classification'),
  renewing('unjudged', 'old.thread_id', 'DELETE ON classification'),
]

function renewing(name: string, threadId: string, event: string): string {
  return `CREATE TRIGGER speed_triage_${name} AFTER ${event} BEGIN
    DELETE FROM speed_triage WHERE id = ${threadId};
    INSERT INTO speed_triage ${OPEN_JUDGEMENTS} AND thread.id = ${threadId};
  END`
}

/** Its indexes are among the others for speed, which are made after it. */
export function updateTriageTable(db: Database.Database): void {
  const present = partsOf(db).map(({ sql }) => sql)
  const wanted = [TABLE, ...TRIGGERS]
  if (present.length === wanted.length && present.every((sql) => wanted.includes(sql))) return
  db.transaction(() => {
    dropTriageTable(db)
    for (const sql of wanted) db.exec(sql)
    db.exec(`INSERT INTO speed_triage ${OPEN_JUDGEMENTS}`)
  })()
}

/** While its triggers are there, the engine lets no migration put another table in the place of one that they name. */
export function dropTriageTable(db: Database.Database): void {
  for (const { type, name } of partsOf(db)) db.exec(`DROP ${type} ${name}`)
}

/** The triggers come first. */
function partsOf(db: Database.Database): { type: string; name: string; sql: string }[] {
  const parts = db.prepare<[], { type: string; name: string; sql: string }>(
    `SELECT type, name, sql FROM sqlite_master WHERE type IN ('trigger', 'table') AND name GLOB 'speed_*' ORDER BY type DESC`,
  )
  return parts.all()
}
