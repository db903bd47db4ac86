import type { Migration } from './migration.ts'

export const MAIL_RECHECKS: readonly Migration[] = [
  {
    id: 25,
    name: 'mail-rechecks',
    sql: `
      CREATE TABLE mail_recheck (
        account_id TEXT NOT NULL REFERENCES account (id) ON DELETE CASCADE,
        remote_id  TEXT NOT NULL,
        attempts   INTEGER NOT NULL DEFAULT 0,
        due_at     TEXT NOT NULL,
        PRIMARY KEY (account_id, remote_id)
      );
      CREATE INDEX idx_mail_recheck_due ON mail_recheck (account_id, due_at);
    `,
  },
]
