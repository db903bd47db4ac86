import type { Migration } from './migration.ts'

export const OUTBOX_AND_FAILURES: readonly Migration[] = [
  {
    id: 21,
    name: 'remote-notification-outbox',
    sql: `
      CREATE TABLE remote_notification_outbox (
        id               TEXT PRIMARY KEY,
        event_key        TEXT NOT NULL UNIQUE,
        channel_id       TEXT NOT NULL,
        provider         TEXT NOT NULL CHECK (provider IN ('telegram', 'discord', 'slack')),
        trigger_kind     TEXT NOT NULL
                         CHECK (trigger_kind IN ('urgent', 'held', 'safety', 'rule', 'summary', 'morning_digest',
                                                 'evening_digest', 'test')),
        thread_id        TEXT REFERENCES thread (id) ON DELETE SET NULL,
        message_revision TEXT,
        title            TEXT NOT NULL,
        body             TEXT NOT NULL,
        status           TEXT NOT NULL DEFAULT 'queued'
                         CHECK (status IN ('queued', 'sending', 'sent', 'failed', 'cancelled')),
        attempts         INTEGER NOT NULL DEFAULT 0 CHECK (attempts >= 0),
        next_attempt_at  TEXT NOT NULL,
        error_summary    TEXT,
        created_at       TEXT NOT NULL,
        updated_at       TEXT NOT NULL,
        delivered_at     TEXT
      );
      CREATE INDEX idx_remote_notification_due ON remote_notification_outbox (status, next_attempt_at)
        WHERE status IN ('queued', 'sending');
      CREATE INDEX idx_remote_notification_channel ON remote_notification_outbox (channel_id, status, created_at);
    `,
  },
  {
    id: 22,
    name: 'agent-failure-history',
    sql: `
      CREATE TABLE agent_failure_history (
        id           TEXT PRIMARY KEY,
        agent        TEXT NOT NULL,
        trigger_kind TEXT NOT NULL,
        provider     TEXT NOT NULL,
        category     TEXT NOT NULL,
        target_ids   TEXT NOT NULL,
        attempted    INTEGER NOT NULL,
        untouched    INTEGER NOT NULL,
        occurrences  INTEGER NOT NULL DEFAULT 1,
        first_at     TEXT NOT NULL,
        last_at      TEXT NOT NULL,
        resolved_at  TEXT
      );
      CREATE INDEX idx_agent_failure_recent ON agent_failure_history (last_at DESC);
    `,
  },
  {
    id: 23,
    name: 'draft-mirror-compose-state',
    sql: `
      UPDATE draft
         SET state = compose_draft.state, updated_at = strftime('%Y-%m-%dT%H:%M:%fZ', 'now')
        FROM compose_draft
       WHERE compose_draft.id = draft.id
         AND compose_draft.state IN ('sent', 'discarded')
         AND draft.state IN ('pending', 'editing', 'approved');
    `,
  },
  {
    id: 24,
    name: 'agent-failure-mode',
    sql: `
      CREATE TABLE agent_failure_history_next (
        id           TEXT PRIMARY KEY,
        agent        TEXT NOT NULL CHECK (agent IN ('reviewer', 'sorter', 'tasker', 'drafter', 'chaser')),
        trigger_kind TEXT NOT NULL CHECK (trigger_kind IN ('you', 'background')),
        mode         TEXT NOT NULL DEFAULT 'queue' CHECK (mode IN ('queue', 'explicit')),
        force_draft  INTEGER NOT NULL DEFAULT 0 CHECK (force_draft IN (0, 1)),
        provider     TEXT NOT NULL,
        category     TEXT NOT NULL
                     CHECK (category IN ('provider_unavailable', 'provider_exit', 'malformed_output', 'quota',
                                         'incomplete_response', 'item_error')),
        target_ids   TEXT NOT NULL,
        attempted    INTEGER NOT NULL CHECK (attempted >= 0),
        untouched    INTEGER NOT NULL CHECK (untouched >= 0),
        occurrences  INTEGER NOT NULL DEFAULT 1 CHECK (occurrences >= 1),
        first_at     TEXT NOT NULL,
        last_at      TEXT NOT NULL,
        resolved_at  TEXT
      );
      INSERT INTO agent_failure_history_next (id, agent, trigger_kind, provider, category, target_ids, attempted,
                                              untouched, occurrences, first_at, last_at, resolved_at)
        SELECT id, agent, trigger_kind, provider, category, target_ids, attempted, untouched, occurrences, first_at,
               last_at, resolved_at
          FROM agent_failure_history
         WHERE agent IN ('reviewer', 'sorter', 'tasker', 'drafter', 'chaser')
           AND trigger_kind IN ('you', 'background')
           AND category IN ('provider_unavailable', 'provider_exit', 'malformed_output', 'quota',
                            'incomplete_response', 'item_error')
           AND attempted >= 0 AND untouched >= 0 AND occurrences >= 1;
      DROP TABLE agent_failure_history;
      ALTER TABLE agent_failure_history_next RENAME TO agent_failure_history;
      CREATE INDEX idx_agent_failure_recent ON agent_failure_history (last_at DESC);
    `,
  },
]
