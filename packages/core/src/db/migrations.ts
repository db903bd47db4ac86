import { FIRST_SCHEMA } from './migrations/01-first-schema.ts'
import { WORKFLOW_AND_SEARCH } from './migrations/02-to-19-workflow-and-search.ts'
import { PROVIDER_INBOX_AND_COMPOSE } from './migrations/20-provider-inbox-compose.ts'
import { OUTBOX_AND_FAILURES } from './migrations/21-to-24-outbox-and-failures.ts'
import { MAIL_RECHECKS } from './migrations/25-mail-rechecks.ts'
import type { Migration } from './migrations/migration.ts'

/**
 * The whole schema, step by step. What every table keeps to:
 *
 * - Ids are text: our own are random UUIDs, a provider's stand as the provider gives them.
 * - Times are ISO-8601 in UTC with milliseconds, so that they sort as text. A day is a local `YYYY-MM-DD`.
 * - Flags are 0 or 1. Columns named `…_json` hold JSON.
 */
export const MIGRATIONS: readonly Migration[] = [
  ...FIRST_SCHEMA,
  ...WORKFLOW_AND_SEARCH,
  ...PROVIDER_INBOX_AND_COMPOSE,
  ...OUTBOX_AND_FAILURES,
  ...MAIL_RECHECKS,
]
