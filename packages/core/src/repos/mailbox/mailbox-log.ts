import { createHash, randomUUID } from 'node:crypto'
import type { Db } from '../../db/store.ts'
import type { LocalConversationAction, ProviderConversationSnapshot } from '../../mail-source.ts'
import { parseStored } from '../../stored-json.ts'

/**
 * `applying`: the provider may have been asked. `reconciling`: it has answered. `uncertain`: nobody knows what it did, so
 * it is asked how the conversation stands, never to change it again. `undoing`: the state before is being restored. These
 * four are taken up again at the next start; the others are the ends.
 */
export type OperationStatus =
  'applying' | 'reconciling' | 'uncertain' | 'undoing' | 'succeeded' | 'partial' | 'failed' | 'undone'

/** One change of one conversation at the provider. What can't be read back from the store is null. */
export interface MailboxOperation {
  readonly id: string
  /** All conversations that one request changes share it. */
  readonly groupId: string | null
  readonly accountId: string
  readonly kind: LocalConversationAction['kind']
  readonly status: OperationStatus
  readonly target: LocalConversationAction | null
  readonly before: ProviderConversationSnapshot | null
  readonly after: ProviderConversationSnapshot | null
  /** What an undo returns to. */
  readonly inverse: ProviderConversationSnapshot | null
  readonly error: string | null
  readonly actionId: string | null
  readonly createdAt: string
  readonly updatedAt: string
}

export interface NewOperation {
  readonly groupId?: string
  readonly accountId: string
  readonly kind: LocalConversationAction['kind']
  readonly target: LocalConversationAction
  readonly before: ProviderConversationSnapshot
}

export interface OperationUpdate {
  readonly after?: ProviderConversationSnapshot
  readonly inverse?: ProviderConversationSnapshot
  readonly error?: string
  readonly actionId?: string
}

interface OperationRow {
  readonly id: string
  readonly group_id: string | null
  readonly account_id: string
  readonly kind: LocalConversationAction['kind']
  readonly target_json: string
  readonly before_json: string
  readonly after_json: string | null
  readonly inverse_json: string | null
  readonly status: OperationStatus
  readonly error: string | null
  readonly action_id: string | null
  readonly created_at: string
  readonly updated_at: string
}

/** What the provider lists, in an order of its own: the newest first. */
export interface ProviderList {
  /** A location's id, "@all" or "@archive". */
  readonly locationId: string
  /** Blank for everything in the location. */
  readonly search: string
}

/** What was asked of the provider and how that went, and which of its lists are here as a whole. */
export class MailboxLog {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** Call it before the provider is asked: only then is a change found again that a crash cut off. */
  beginOperation({ groupId, accountId, kind, target, before }: NewOperation): string {
    const insert = this.#db.prepare(`
      INSERT INTO mail_operation (id, group_id, account_id, kind, target_json, before_json, status, created_at, updated_at)
      VALUES (?, ?, ?, ?, ?, ?, 'applying', ?, ?)
    `)
    const id = randomUUID()
    const now = new Date().toISOString()
    insert.run(id, groupId ?? null, accountId, kind, JSON.stringify(target), JSON.stringify(before), now, now)
    return id
  }

  /** What the update leaves out stays as it is, except for the error, which is always that of the last update. */
  updateOperation(
    id: string,
    status: OperationStatus,
    { after, inverse, error, actionId }: OperationUpdate = {},
  ): void {
    const update = this.#db.prepare(`
      UPDATE mail_operation
         SET status = ?, after_json = coalesce(?, after_json), inverse_json = coalesce(?, inverse_json),
             action_id = coalesce(?, action_id), error = ?, updated_at = ?
       WHERE id = ?
    `)
    update.run(
      status,
      after ? JSON.stringify(after) : null,
      inverse ? JSON.stringify(inverse) : null,
      actionId ?? null,
      error ?? null,
      new Date().toISOString(),
      id,
    )
  }

  operation(id: string): MailboxOperation | null {
    const row = this.#db.prepare<[string], OperationRow>('SELECT * FROM mail_operation WHERE id = ?').get(id)
    return row ? toOperation(row) : null
  }

  /** When something last happened to a conversation of the same request: the request's end, or its undo so far. */
  lastUpdateOfRequest({ id, groupId }: Pick<MailboxOperation, 'id' | 'groupId'>): Date {
    const last = this.#db.prepare<[string | null, string], string>(`
      SELECT max(updated_at) FROM mail_operation WHERE group_id = ? OR id = ?
    `)
    return new Date(last.pluck().get(groupId, id) ?? 0)
  }

  /** Of every account, the oldest first. */
  unsettledOperations(): MailboxOperation[] {
    const unsettled = this.#db.prepare<[], OperationRow>(`
      SELECT * FROM mail_operation
       WHERE status IN ('applying', 'reconciling', 'uncertain', 'undoing')
       ORDER BY created_at, rowid
    `)
    return unsettled.all().map(toOperation)
  }

  /** All that the provider listed then is in the mirror. */
  saveWholeList(accountId: string, list: ProviderList, readAt: Date): void {
    const save = this.#db.prepare(`
      INSERT INTO mail_page_cursor (account_id, location_id, query_hash, exhausted, updated_at)
      VALUES (?, ?, ?, 1, ?)
      ON CONFLICT (account_id, location_id, query_hash) DO UPDATE
         SET provider_cursor = NULL, exhausted = 1, updated_at = excluded.updated_at
    `)
    save.run(accountId, list.locationId, digest(list), readAt.toISOString())
  }

  /** When the list was last here as a whole. Null: there may be mail that nobody has read yet. */
  wholeListReadAt(accountId: string, list: ProviderList): string | null {
    const readAt = this.#db.prepare<[string, string, string], string>(`
      SELECT updated_at FROM mail_page_cursor
       WHERE account_id = ? AND location_id = ? AND query_hash = ? AND exhausted = 1
    `)
    return readAt.pluck().get(accountId, list.locationId, digest(list)) ?? null
  }
}

function digest({ locationId, search }: ProviderList): string {
  return createHash('sha256').update(JSON.stringify({ locationId, search })).digest('hex')
}

function toOperation(row: OperationRow): MailboxOperation {
  return {
    id: row.id,
    groupId: row.group_id,
    accountId: row.account_id,
    kind: row.kind,
    status: row.status,
    // Only this log writes these columns, and only from values of these types.
    target: parseStored(row.target_json) as LocalConversationAction | null,
    before: parseSnapshot(row.before_json),
    after: parseSnapshot(row.after_json),
    inverse: parseSnapshot(row.inverse_json),
    error: row.error,
    actionId: row.action_id,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  }
}

function parseSnapshot(json: string | null): ProviderConversationSnapshot | null {
  return json === null ? null : (parseStored(json) as ProviderConversationSnapshot | null)
}
