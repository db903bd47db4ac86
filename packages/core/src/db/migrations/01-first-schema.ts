/*
 * Creates the tables that the later steps build on, in one SQL script. Mail hangs from its
 * account: deleting an account takes its folders, threads and messages along, and with the threads
 * their classifications and drafts. Tasks and decisions outlive their thread, as that reference is
 * set to NULL. The same holds for work that points to an entry in the action table, while feedback
 * is deleted with its action. SQLite does all this only on connections that have foreign keys
 * switched on.
 */
import type { Migration } from './migration.ts'

/**
 * A store that has this step recorded does not run it again, so a change to the schema belongs in
 * a new step. SQLite cannot alter a CHECK in place: another allowed status means rebuilding the
 * table. The partial indexes help only queries that repeat their condition, such as "superseded_by
 * IS NULL". memory_fts keeps the index but not the text, so its triggers must hand it the old
 * statement to remove an entry. An update therefore deletes with the old text first and then
 * inserts the new; without that, searches would go on finding words that are gone.
 */
export const FIRST_SCHEMA: readonly Migration[] = [
  {
    id: 1,
    name: 'init',
    sql: `
      CREATE TABLE account (
        id              TEXT PRIMARY KEY,
        provider        TEXT NOT NULL DEFAULT 'microsoft',
        email           TEXT NOT NULL UNIQUE,
        display_name    TEXT,
        home_account_id TEXT,
        kind            TEXT NOT NULL DEFAULT 'primary' CHECK (kind IN ('primary', 'shared')),
        connected_at    TEXT NOT NULL,
        disabled_at     TEXT
      );

      CREATE TABLE folder (
        id           TEXT PRIMARY KEY,
        account_id   TEXT NOT NULL REFERENCES account (id) ON DELETE CASCADE,
        display_name TEXT NOT NULL,
        well_known   TEXT,
        watched      INTEGER NOT NULL DEFAULT 1,
        delta_link   TEXT,
        synced_at    TEXT
      );
      CREATE INDEX idx_folder_account ON folder (account_id, watched);

      CREATE TABLE thread (
        id              TEXT PRIMARY KEY,
        account_id      TEXT NOT NULL REFERENCES account (id) ON DELETE CASCADE,
        subject         TEXT,
        message_count   INTEGER NOT NULL DEFAULT 0,
        last_message_at TEXT,
        tracked         INTEGER NOT NULL DEFAULT 0,
        status          TEXT NOT NULL DEFAULT 'active'
                        CHECK (status IN ('active', 'awaiting_me', 'waiting', 'completed')),
        branch          TEXT
      );
      CREATE INDEX idx_thread_activity ON thread (account_id, last_message_at DESC);
      CREATE INDEX idx_thread_tracked ON thread (tracked, status);

      CREATE TABLE message (
        id                  TEXT PRIMARY KEY,
        thread_id           TEXT NOT NULL REFERENCES thread (id) ON DELETE CASCADE,
        account_id          TEXT NOT NULL REFERENCES account (id) ON DELETE CASCADE,
        folder_id           TEXT REFERENCES folder (id) ON DELETE SET NULL,
        internet_message_id TEXT,
        from_name           TEXT,
        from_address        TEXT,
        to_json             TEXT NOT NULL DEFAULT '[]',
        cc_json             TEXT NOT NULL DEFAULT '[]',
        subject             TEXT,
        preview             TEXT,
        body_text           TEXT,
        received_at         TEXT NOT NULL,
        is_read             INTEGER NOT NULL DEFAULT 0,
        is_from_me          INTEGER NOT NULL DEFAULT 0,
        has_attachments     INTEGER NOT NULL DEFAULT 0,
        web_link            TEXT,
        deleted_at          TEXT,
        ingested_at         TEXT NOT NULL
      );
      CREATE INDEX idx_message_thread ON message (thread_id, received_at DESC);
      CREATE INDEX idx_message_received ON message (account_id, received_at DESC);
      CREATE INDEX idx_message_folder ON message (folder_id);

      CREATE TABLE action (
        id              TEXT PRIMARY KEY,
        agent           TEXT NOT NULL,
        type            TEXT NOT NULL,
        target_kind     TEXT NOT NULL,
        target_id       TEXT NOT NULL,
        summary         TEXT NOT NULL,
        payload         TEXT NOT NULL DEFAULT '{}',
        inverse_payload TEXT,
        confidence      REAL,
        has_side_effect INTEGER NOT NULL DEFAULT 0,
        created_at      TEXT NOT NULL,
        undone_at       TEXT,
        undone_by       TEXT CHECK (undone_by IN ('user', 'system'))
      );
      CREATE INDEX idx_action_recent ON action (created_at DESC);
      CREATE INDEX idx_action_target ON action (target_kind, target_id);
      CREATE INDEX idx_action_reversed ON action (undone_at) WHERE undone_at IS NOT NULL;
      CREATE INDEX idx_action_effects ON action (has_side_effect, created_at DESC) WHERE has_side_effect = 1;

      CREATE TABLE classification (
        id            TEXT PRIMARY KEY,
        thread_id     TEXT NOT NULL REFERENCES thread (id) ON DELETE CASCADE,
        agent         TEXT NOT NULL DEFAULT 'reviewer',
        urgency_score INTEGER NOT NULL CHECK (urgency_score BETWEEN 0 AND 100),
        category      TEXT NOT NULL
                      CHECK (category IN ('needs_decision', 'needs_reply', 'waiting', 'fyi', 'untracked')),
        confidence    REAL NOT NULL CHECK (confidence BETWEEN 0 AND 1),
        reasoning     TEXT,
        held          INTEGER NOT NULL DEFAULT 0,
        deadline_at   TEXT,
        action_id     TEXT REFERENCES action (id) ON DELETE SET NULL,
        superseded_by TEXT REFERENCES classification (id) ON DELETE SET NULL, -- NULL: current; itself: retired
        created_at    TEXT NOT NULL
      );
      CREATE INDEX idx_classification_current ON classification (thread_id, created_at DESC)
        WHERE superseded_by IS NULL;
      CREATE INDEX idx_classification_triage ON classification (category, urgency_score DESC)
        WHERE superseded_by IS NULL;
      CREATE INDEX idx_classification_held ON classification (held) WHERE held = 1;

      CREATE TABLE feedback (
        id         TEXT PRIMARY KEY,
        action_id  TEXT NOT NULL REFERENCES action (id) ON DELETE CASCADE,
        verdict    TEXT NOT NULL CHECK (verdict IN ('good', 'wrong')),
        note       TEXT,
        created_at TEXT NOT NULL
      );
      CREATE INDEX idx_feedback_action ON feedback (action_id);
      CREATE INDEX idx_feedback_verdict ON feedback (verdict, created_at DESC);

      CREATE TABLE rule (
        id                       TEXT PRIMARY KEY,
        text                     TEXT NOT NULL,
        created_from_feedback_id TEXT REFERENCES feedback (id) ON DELETE SET NULL,
        active                   INTEGER NOT NULL DEFAULT 1,
        position                 INTEGER NOT NULL DEFAULT 0,
        created_at               TEXT NOT NULL
      );
      CREATE INDEX idx_rule_active ON rule (active, position);

      CREATE TABLE memory (
        id           TEXT PRIMARY KEY,
        statement    TEXT NOT NULL,
        category     TEXT NOT NULL CHECK (category IN ('preference', 'person', 'vendor', 'precedent')),
        source_kind  TEXT NOT NULL
                     CHECK (source_kind IN ('thread', 'file', 'decision', 'inference', 'org_chart', 'sent_mail')),
        source_ref   TEXT,
        source_label TEXT,
        confidence   TEXT NOT NULL CHECK (confidence IN ('low', 'medium', 'high')),
        confirmed    INTEGER NOT NULL DEFAULT 0,
        last_used_at TEXT,
        use_count    INTEGER NOT NULL DEFAULT 0,
        created_at   TEXT NOT NULL,
        updated_at   TEXT NOT NULL,
        dropped_at   TEXT
      );
      CREATE INDEX idx_memory_live ON memory (category, confidence) WHERE dropped_at IS NULL;
      CREATE INDEX idx_memory_unconfirmed ON memory (confirmed) WHERE confirmed = 0 AND dropped_at IS NULL;

      CREATE VIRTUAL TABLE memory_fts USING fts5 (
        statement,
        content = 'memory',
        content_rowid = 'rowid',
        tokenize = 'porter unicode61'
      );
      CREATE TRIGGER memory_fts_ai AFTER INSERT ON memory BEGIN
        INSERT INTO memory_fts (rowid, statement) VALUES (new.rowid, new.statement);
      END;
      CREATE TRIGGER memory_fts_ad AFTER DELETE ON memory BEGIN
        INSERT INTO memory_fts (memory_fts, rowid, statement) VALUES ('delete', old.rowid, old.statement);
      END;
      CREATE TRIGGER memory_fts_au AFTER UPDATE OF statement ON memory BEGIN
        INSERT INTO memory_fts (memory_fts, rowid, statement) VALUES ('delete', old.rowid, old.statement);
        INSERT INTO memory_fts (rowid, statement) VALUES (new.rowid, new.statement);
      END;

      CREATE TABLE draft (
        id             TEXT PRIMARY KEY,
        thread_id      TEXT NOT NULL REFERENCES thread (id) ON DELETE CASCADE,
        graph_draft_id TEXT,
        to_json        TEXT NOT NULL DEFAULT '[]',
        subject        TEXT,
        body_text      TEXT NOT NULL,
        intent         TEXT,
        state          TEXT NOT NULL DEFAULT 'pending'
                       CHECK (state IN ('pending', 'editing', 'approved', 'sent', 'discarded')),
        action_id      TEXT REFERENCES action (id) ON DELETE SET NULL,
        created_at     TEXT NOT NULL,
        updated_at     TEXT NOT NULL
      );
      CREATE INDEX idx_draft_pending ON draft (state, created_at DESC);
      CREATE INDEX idx_draft_thread ON draft (thread_id);

      CREATE TABLE decision (
        id           TEXT PRIMARY KEY,
        thread_id    TEXT REFERENCES thread (id) ON DELETE SET NULL,
        title        TEXT NOT NULL,
        analysis     TEXT,
        options_json TEXT NOT NULL DEFAULT '[]',
        chosen       TEXT,
        amount_cents INTEGER,
        deadline_at  TEXT,
        decided_at   TEXT,
        created_at   TEXT NOT NULL
      );
      CREATE INDEX idx_decision_open ON decision (decided_at, deadline_at) WHERE decided_at IS NULL;

      CREATE TABLE task (
        id                TEXT PRIMARY KEY,
        title             TEXT NOT NULL,
        source_message_id TEXT REFERENCES message (id) ON DELETE SET NULL,
        thread_id         TEXT REFERENCES thread (id) ON DELETE SET NULL,
        owner             TEXT,
        due_at            TEXT,
        status            TEXT NOT NULL DEFAULT 'open'
                          CHECK (status IN ('open', 'assigned', 'draft_ready', 'needs_decision', 'nudge_queued', 'done')),
        action_id         TEXT REFERENCES action (id) ON DELETE SET NULL,
        created_at        TEXT NOT NULL,
        completed_at      TEXT
      );
      CREATE INDEX idx_task_open ON task (status, due_at) WHERE completed_at IS NULL;

      CREATE TABLE brief (
        id            TEXT PRIMARY KEY,
        for_date      TEXT NOT NULL UNIQUE,
        narrative     TEXT NOT NULL,
        tiles_json    TEXT NOT NULL DEFAULT '{}',
        messages_read INTEGER NOT NULL DEFAULT 0,
        generated_at  TEXT NOT NULL
      );

      CREATE TABLE agent (
        id               TEXT PRIMARY KEY,
        name             TEXT NOT NULL,
        tagline          TEXT,
        enabled          INTEGER NOT NULL DEFAULT 1,
        autonomy         TEXT NOT NULL DEFAULT 'draft' CHECK (autonomy IN ('suggest', 'draft', 'auto_low_risk')),
        confidence_floor REAL NOT NULL DEFAULT 0.70 CHECK (confidence_floor BETWEEN 0 AND 1),
        position         INTEGER NOT NULL DEFAULT 0
      );

      CREATE TABLE setting (
        key        TEXT PRIMARY KEY,
        value      TEXT NOT NULL,
        updated_at TEXT NOT NULL
      );

      CREATE TABLE sidebar_section (
        id        TEXT PRIMARY KEY,
        title     TEXT NOT NULL,
        position  INTEGER NOT NULL,
        collapsed INTEGER NOT NULL DEFAULT 0,
        small     INTEGER NOT NULL DEFAULT 0,
        sort_mode TEXT NOT NULL DEFAULT 'manual' CHECK (sort_mode IN ('manual', 'alpha', 'volume'))
      );

      CREATE TABLE sidebar_item (
        id         TEXT PRIMARY KEY,
        section_id TEXT NOT NULL REFERENCES sidebar_section (id) ON DELETE CASCADE,
        label      TEXT NOT NULL,
        position   INTEGER NOT NULL,
        view       TEXT,
        dot        TEXT,
        meta       TEXT,
        hidden     INTEGER NOT NULL DEFAULT 0
      );
      CREATE INDEX idx_sidebar_item_section ON sidebar_item (section_id, position);
    `,
  },
]
