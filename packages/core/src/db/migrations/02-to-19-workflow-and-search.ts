import type { Migration } from './migration.ts'

export const WORKFLOW_AND_SEARCH: readonly Migration[] = [
  {
    id: 2,
    name: 'sidebar-item-focus',
    sql: `ALTER TABLE sidebar_item ADD COLUMN focus TEXT;`,
  },
  {
    id: 3,
    name: 'classification-safety',
    sql: `ALTER TABLE classification ADD COLUMN safety INTEGER NOT NULL DEFAULT 0;`,
  },
  {
    id: 4,
    name: 'agent-runs-automatically',
    sql: `ALTER TABLE agent ADD COLUMN runs_automatically INTEGER NOT NULL DEFAULT 1;`,
  },
  {
    id: 5,
    name: 'account-sync-cursor',
    sql: `ALTER TABLE account ADD COLUMN sync_cursor TEXT;`,
  },
  {
    id: 6,
    name: 'thread-task-scanned',
    sql: `ALTER TABLE thread ADD COLUMN task_scanned_at TEXT;`,
  },
  {
    id: 7,
    name: 'thread-draft-scanned',
    sql: `ALTER TABLE thread ADD COLUMN draft_scanned_at TEXT;`,
  },
  {
    id: 8,
    name: 'draft-kind',
    sql: `ALTER TABLE draft ADD COLUMN kind TEXT NOT NULL DEFAULT 'reply' CHECK (kind IN ('reply', 'nudge'));`,
  },
  {
    id: 9,
    name: 'agent-scan',
    sql: `
      CREATE TABLE agent_scan (
        thread_id  TEXT NOT NULL REFERENCES thread (id) ON DELETE CASCADE,
        agent      TEXT NOT NULL,
        scanned_at TEXT NOT NULL,
        PRIMARY KEY (thread_id, agent)
      );
      INSERT INTO agent_scan (thread_id, agent, scanned_at)
        SELECT id, 'tasker', task_scanned_at FROM thread WHERE task_scanned_at IS NOT NULL;
      INSERT INTO agent_scan (thread_id, agent, scanned_at)
        SELECT id, 'drafter', draft_scanned_at FROM thread WHERE draft_scanned_at IS NOT NULL;
      ALTER TABLE thread DROP COLUMN task_scanned_at;
      ALTER TABLE thread DROP COLUMN draft_scanned_at;
    `,
  },
  {
    id: 10,
    name: 'thread-vendor',
    sql: `
      ALTER TABLE thread ADD COLUMN vendor TEXT;
      CREATE INDEX idx_thread_branch ON thread (branch) WHERE branch IS NOT NULL;
      CREATE INDEX idx_thread_vendor ON thread (vendor) WHERE vendor IS NOT NULL;
    `,
  },
  {
    id: 11,
    name: 'message-search',
    sql: `
      CREATE VIRTUAL TABLE message_fts USING fts5 (subject, body, sender, tokenize = 'unicode61', prefix = '1 2');
      -- Of each page of the store its encryption takes some. The usual size would need a second one for its last bytes.
      INSERT INTO message_fts (message_fts, rank) VALUES ('pgsz', 4000);
      CREATE TRIGGER message_fts_insert AFTER INSERT ON message BEGIN
        INSERT INTO message_fts (rowid, subject, body, sender)
        VALUES (new.rowid, new.subject, new.body_text,
                coalesce(new.from_name, '') || ' ' || coalesce(new.from_address, ''));
      END;
      CREATE TRIGGER message_fts_update AFTER UPDATE ON message BEGIN
        DELETE FROM message_fts WHERE rowid = old.rowid;
        INSERT INTO message_fts (rowid, subject, body, sender)
        VALUES (new.rowid, new.subject, new.body_text,
                coalesce(new.from_name, '') || ' ' || coalesce(new.from_address, ''));
      END;
      CREATE TRIGGER message_fts_delete AFTER DELETE ON message BEGIN
        DELETE FROM message_fts WHERE rowid = old.rowid;
      END;
      INSERT INTO message_fts (rowid, subject, body, sender)
        SELECT rowid, subject, body_text, coalesce(from_name, '') || ' ' || coalesce(from_address, '') FROM message;
    `,
  },
  {
    id: 12,
    name: 'thread-snooze',
    sql: `
      ALTER TABLE thread ADD COLUMN snoozed_until TEXT;
      CREATE INDEX idx_thread_snoozed ON thread (snoozed_until) WHERE snoozed_until IS NOT NULL;
    `,
  },
  {
    id: 13,
    name: 'thread-hidden-unread',
    sql: `
      ALTER TABLE thread ADD COLUMN hidden_at TEXT;
      ALTER TABLE thread ADD COLUMN marked_unread_at TEXT;
      CREATE INDEX idx_thread_hidden ON thread (hidden_at) WHERE hidden_at IS NOT NULL;
      CREATE INDEX idx_thread_marked_unread ON thread (marked_unread_at) WHERE marked_unread_at IS NOT NULL;
    `,
  },
  {
    id: 14,
    name: 'rebuild-bodies', // without their cursors the next sync reads all mail again and rewrites the bodies
    sql: `
      UPDATE account SET sync_cursor = NULL;
      UPDATE folder SET delta_link = NULL;
    `,
  },
  {
    id: 15,
    name: 'vesk-chat',
    sql: `
      CREATE TABLE chat_message (
        id         TEXT PRIMARY KEY,
        thread_id  TEXT REFERENCES thread (id) ON DELETE CASCADE,
        role       TEXT NOT NULL CHECK (role IN ('user', 'agent')),
        body       TEXT NOT NULL,
        refs       TEXT NOT NULL DEFAULT '[]',
        action_id  TEXT REFERENCES action (id) ON DELETE SET NULL,
        error      TEXT,
        created_at TEXT NOT NULL
      );
      CREATE INDEX idx_chat_message_thread ON chat_message (thread_id, created_at);

      CREATE TABLE chat_proposal (
        id         TEXT PRIMARY KEY,
        message_id TEXT NOT NULL REFERENCES chat_message (id) ON DELETE CASCADE,
        kind       TEXT NOT NULL,
        label      TEXT NOT NULL,
        args       TEXT NOT NULL DEFAULT '{}',
        state      TEXT NOT NULL DEFAULT 'offered' CHECK (state IN ('offered', 'applied', 'declined')),
        action_id  TEXT REFERENCES action (id) ON DELETE SET NULL,
        position   INTEGER NOT NULL DEFAULT 0,
        created_at TEXT NOT NULL
      );
      CREATE INDEX idx_chat_proposal_message ON chat_proposal (message_id, position);
    `,
  },
  {
    id: 16,
    name: 'task-workspace',
    sql: `
      ALTER TABLE task ADD COLUMN details TEXT;
      CREATE TABLE task_note (
        id         TEXT PRIMARY KEY,
        task_id    TEXT NOT NULL REFERENCES task (id) ON DELETE CASCADE,
        body       TEXT NOT NULL,
        created_at TEXT NOT NULL
      );
      CREATE INDEX idx_task_note_task ON task_note (task_id, created_at);
    `,
  },
  {
    id: 17,
    name: 'attachment-text',
    sql: `
      ALTER TABLE message ADD COLUMN attachment_text TEXT;

      DROP TRIGGER message_fts_insert;
      DROP TRIGGER message_fts_update;
      CREATE TRIGGER message_fts_insert AFTER INSERT ON message BEGIN
        INSERT INTO message_fts (rowid, subject, body, sender)
        VALUES (new.rowid, new.subject,
                coalesce(new.body_text, '') || char(10) || coalesce(new.attachment_text, ''),
                coalesce(new.from_name, '') || ' ' || coalesce(new.from_address, ''));
      END;
      CREATE TRIGGER message_fts_update AFTER UPDATE ON message BEGIN
        DELETE FROM message_fts WHERE rowid = old.rowid;
        INSERT INTO message_fts (rowid, subject, body, sender)
        VALUES (new.rowid, new.subject,
                coalesce(new.body_text, '') || char(10) || coalesce(new.attachment_text, ''),
                coalesce(new.from_name, '') || ' ' || coalesce(new.from_address, ''));
      END;
      DELETE FROM message_fts;
      INSERT INTO message_fts (rowid, subject, body, sender)
        SELECT rowid, subject,
               coalesce(body_text, '') || char(10) || coalesce(attachment_text, ''),
               coalesce(from_name, '') || ' ' || coalesce(from_address, '')
          FROM message;

      UPDATE account SET sync_cursor = NULL;
      UPDATE folder SET delta_link = NULL;
    `,
  },
  {
    id: 18,
    name: 'task-chat',
    sql: `
      ALTER TABLE chat_message ADD COLUMN task_id TEXT REFERENCES task (id) ON DELETE CASCADE;
      CREATE INDEX idx_chat_message_task ON chat_message (task_id, created_at);
    `,
  },
  {
    id: 19,
    name: 'rich-message-body',
    sql: `
      ALTER TABLE message ADD COLUMN body_rich_json TEXT;
      UPDATE account SET sync_cursor = NULL;
      UPDATE folder SET delta_link = NULL;
    `,
  },
]
