import type { Migration } from './migration.ts'

const TABLES = `
  ALTER TABLE message ADD COLUMN reply_to_json TEXT NOT NULL DEFAULT '[]';

  CREATE TABLE provider_thread_identity (
    thread_id  TEXT NOT NULL REFERENCES thread (id) ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES account (id) ON DELETE CASCADE,
    remote_id  TEXT NOT NULL,
    PRIMARY KEY (thread_id, account_id),
    UNIQUE (account_id, remote_id)
  );

  CREATE TABLE provider_message_identity (
    message_id    TEXT NOT NULL REFERENCES message (id) ON DELETE CASCADE,
    account_id    TEXT NOT NULL REFERENCES account (id) ON DELETE CASCADE,
    remote_id     TEXT NOT NULL,
    id_format     TEXT NOT NULL DEFAULT 'provider'
                  CHECK (id_format IN ('provider', 'gmail', 'rest', 'rest-immutable')),
    is_current    INTEGER NOT NULL DEFAULT 1,
    discovered_at TEXT NOT NULL,
    PRIMARY KEY (message_id, remote_id),
    UNIQUE (account_id, remote_id)
  );
  CREATE UNIQUE INDEX idx_provider_message_current ON provider_message_identity (message_id) WHERE is_current = 1;

  CREATE TABLE mail_location (
    id           TEXT PRIMARY KEY,
    account_id   TEXT NOT NULL REFERENCES account (id) ON DELETE CASCADE,
    remote_id    TEXT NOT NULL,
    kind         TEXT NOT NULL CHECK (kind IN ('folder', 'label', 'virtual')),
    display_name TEXT NOT NULL,
    parent_id    TEXT REFERENCES mail_location (id) ON DELETE SET NULL,
    system_role  TEXT,
    watched      INTEGER NOT NULL DEFAULT 0,
    can_move_to  INTEGER NOT NULL DEFAULT 1,
    delta_cursor TEXT,
    synced_at    TEXT,
    UNIQUE (account_id, remote_id)
  );
  CREATE INDEX idx_mail_location_tree ON mail_location (account_id, parent_id, display_name);
  CREATE INDEX idx_mail_location_role ON mail_location (account_id, system_role);

  CREATE TABLE message_location (
    message_id  TEXT NOT NULL REFERENCES message (id) ON DELETE CASCADE,
    location_id TEXT NOT NULL REFERENCES mail_location (id) ON DELETE CASCADE,
    PRIMARY KEY (message_id, location_id)
  );
  CREATE INDEX idx_message_location_location ON message_location (location_id, message_id);

  CREATE TABLE message_cache_state (
    message_id           TEXT PRIMARY KEY REFERENCES message (id) ON DELETE CASCADE,
    body_cached          INTEGER NOT NULL DEFAULT 0,
    attachments_cached   INTEGER NOT NULL DEFAULT 0,
    memberships_complete INTEGER NOT NULL DEFAULT 0,
    verified_at          TEXT
  );

  CREATE TABLE message_attachment (
    id                     TEXT PRIMARY KEY,
    message_id             TEXT NOT NULL REFERENCES message (id) ON DELETE CASCADE,
    provider_attachment_id TEXT NOT NULL,
    filename               TEXT NOT NULL,
    mime_type              TEXT,
    size_bytes             INTEGER,
    is_inline              INTEGER NOT NULL DEFAULT 0,
    UNIQUE (message_id, provider_attachment_id)
  );
  CREATE INDEX idx_message_attachment_message ON message_attachment (message_id, is_inline);

  CREATE TABLE mail_page_cursor (
    account_id      TEXT NOT NULL REFERENCES account (id) ON DELETE CASCADE,
    location_id     TEXT NOT NULL, -- also the id of a view that is no row of mail_location
    query_hash      TEXT NOT NULL,
    provider_cursor TEXT,
    exhausted       INTEGER NOT NULL DEFAULT 0,
    updated_at      TEXT NOT NULL,
    PRIMARY KEY (account_id, location_id, query_hash)
  );

  CREATE TABLE mail_operation (
    id           TEXT PRIMARY KEY,
    group_id     TEXT,
    account_id   TEXT NOT NULL REFERENCES account (id) ON DELETE CASCADE,
    kind         TEXT NOT NULL,
    target_json  TEXT NOT NULL,
    before_json  TEXT NOT NULL,
    after_json   TEXT,
    inverse_json TEXT,
    status       TEXT NOT NULL
                 CHECK (status IN ('applying', 'reconciling', 'succeeded', 'partial', 'failed', 'uncertain',
                                   'undoing', 'undone')),
    error        TEXT,
    action_id    TEXT REFERENCES action (id) ON DELETE SET NULL,
    created_at   TEXT NOT NULL,
    updated_at   TEXT NOT NULL
  );
  CREATE INDEX idx_mail_operation_group ON mail_operation (group_id, created_at);
  CREATE INDEX idx_mail_operation_unsettled ON mail_operation (status, updated_at)
    WHERE status IN ('applying', 'reconciling', 'uncertain', 'undoing');

  CREATE TABLE compose_draft (
    id                           TEXT PRIMARY KEY,
    account_id                   TEXT NOT NULL REFERENCES account (id) ON DELETE CASCADE,
    thread_id                    TEXT REFERENCES thread (id) ON DELETE SET NULL,
    source_message_id            TEXT REFERENCES message (id) ON DELETE SET NULL,
    mode                         TEXT NOT NULL CHECK (mode IN ('new', 'reply', 'reply_all', 'forward', 'nudge')),
    origin                       TEXT NOT NULL CHECK (origin IN ('human', 'drafter', 'chaser', 'vesk')),
    origin_action_id             TEXT REFERENCES action (id) ON DELETE SET NULL,
    revised                      INTEGER NOT NULL DEFAULT 0,
    to_json                      TEXT NOT NULL DEFAULT '[]',
    cc_json                      TEXT NOT NULL DEFAULT '[]',
    bcc_json                     TEXT NOT NULL DEFAULT '[]',
    subject                      TEXT NOT NULL DEFAULT '',
    body_text                    TEXT NOT NULL DEFAULT '',
    include_original_attachments INTEGER NOT NULL DEFAULT 0,
    state                        TEXT NOT NULL DEFAULT 'editing'
                                 CHECK (state IN ('editing', 'queued', 'sending', 'sent', 'discarded', 'send_unknown')),
    revision                     INTEGER NOT NULL DEFAULT 1,
    send_not_before              TEXT,
    send_attempt_id              TEXT,
    provider_message_id          TEXT,
    last_error                   TEXT,
    created_at                   TEXT NOT NULL,
    updated_at                   TEXT NOT NULL,
    sent_at                      TEXT
  );
  CREATE INDEX idx_compose_draft_live ON compose_draft (state, updated_at DESC)
    WHERE state IN ('editing', 'queued', 'sending', 'send_unknown');
  CREATE INDEX idx_compose_draft_thread ON compose_draft (thread_id, updated_at DESC);

  CREATE TABLE compose_attachment (
    id         TEXT PRIMARY KEY,
    draft_id   TEXT NOT NULL REFERENCES compose_draft (id) ON DELETE CASCADE,
    source     TEXT NOT NULL CHECK (source IN ('local', 'forwarded')),
    filename   TEXT NOT NULL,
    mime_type  TEXT,
    size_bytes INTEGER NOT NULL CHECK (size_bytes >= 0),
    sha256     TEXT NOT NULL,
    content    BLOB,
    position   INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL
  );
  CREATE INDEX idx_compose_attachment_draft ON compose_attachment (draft_id, position);
`

/** Mail stored before this knows itself by the provider's ids, so they become its identities. */
const CARRY_OVER = `
  INSERT INTO provider_thread_identity (thread_id, account_id, remote_id)
    SELECT id, account_id, id FROM thread;

  INSERT INTO provider_message_identity (message_id, account_id, remote_id, id_format, is_current, discovered_at)
    SELECT message.id, message.account_id, message.id,
           CASE account.provider WHEN 'google' THEN 'gmail' ELSE 'rest' END,
           1, message.ingested_at
      FROM message JOIN account ON account.id = message.account_id;

  INSERT INTO mail_location (id, account_id, remote_id, kind, display_name, system_role, watched, can_move_to,
                             delta_cursor, synced_at)
    SELECT folder.id, folder.account_id, folder.id,
           CASE account.provider WHEN 'google' THEN 'label' ELSE 'folder' END,
           folder.display_name, folder.well_known, folder.watched,
           CASE WHEN lower(folder.well_known) IN ('sentitems', 'drafts', 'deleteditems', 'junkemail', 'outbox')
                THEN 0 ELSE 1 END,
           folder.delta_link, folder.synced_at
      FROM folder JOIN account ON account.id = folder.account_id;

  INSERT INTO message_location (message_id, location_id)
    SELECT id, folder_id FROM message WHERE folder_id IS NOT NULL;

  INSERT INTO message_cache_state (message_id, body_cached, attachments_cached, memberships_complete, verified_at)
    SELECT message.id, 1, 0, CASE account.provider WHEN 'google' THEN 0 ELSE 1 END, message.ingested_at
      FROM message JOIN account ON account.id = message.account_id;

  INSERT INTO compose_draft (id, account_id, thread_id, mode, origin, origin_action_id, revised, to_json, subject,
                             body_text, state, revision, created_at, updated_at, sent_at)
    SELECT draft.id, thread.account_id, draft.thread_id,
           CASE draft.kind WHEN 'nudge' THEN 'nudge' ELSE 'reply' END,
           CASE draft.kind WHEN 'nudge' THEN 'chaser' ELSE 'drafter' END,
           draft.action_id, draft.state = 'editing', draft.to_json, coalesce(draft.subject, ''), draft.body_text,
           CASE WHEN draft.state IN ('sent', 'discarded') THEN draft.state ELSE 'editing' END,
           1, draft.created_at, draft.updated_at,
           CASE draft.state WHEN 'sent' THEN draft.updated_at END
      FROM draft JOIN thread ON thread.id = draft.thread_id;
`

export const PROVIDER_INBOX_AND_COMPOSE: readonly Migration[] = [
  { id: 20, name: 'provider-inbox-compose', sql: TABLES + CARRY_OVER },
]
