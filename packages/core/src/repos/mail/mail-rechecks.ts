import type { Db } from '../../db/store.ts'

const MINUTE_MS = 60_000
/** A message that can't be read is asked for less and less often, but at least once a day. */
const LONGEST_WAIT_MS = 24 * 60 * MINUTE_MS

/**
 * Messages that the provider has to be asked about one by one, under its own ids: a listing lacked them, which doesn't
 * tell where they went, or they could not be read.
 */
export class MailRechecks {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** They are due at once. */
  add(accountId: string, remoteIds: readonly string[]): void {
    this.#db
      .prepare(
        "INSERT OR IGNORE INTO mail_recheck (account_id, remote_id, due_at) SELECT ?, value, '' FROM json_each(?)",
      )
      .run(accountId, JSON.stringify(remoteIds))
  }

  /** Mail whose folder was thrown away as a whole. The provider says nothing about each message. */
  addDiscarded(accountId: string): void {
    const discarded = this.#db.prepare<unknown[], string>(`
      SELECT identity.remote_id
        FROM mail_location AS place
        JOIN message_location ON location_id = place.id
        JOIN message ON message.id = message_location.message_id AND deleted_at IS NULL
        JOIN provider_message_identity AS identity ON identity.message_id = message.id AND is_current = 1
       WHERE place.account_id = ? AND lower(place.system_role) = 'deleteditems'
       LIMIT 500
    `)
    this.add(accountId, discarded.pluck().all(accountId))
  }

  /** The longest due first. */
  due(accountId: string, limit: number, now = new Date()): string[] {
    const due = this.#db.prepare<unknown[], string>(`
      SELECT remote_id FROM mail_recheck WHERE account_id = ? AND due_at <= ? ORDER BY due_at, remote_id LIMIT ?
    `)
    return due.pluck().all(accountId, now.toISOString(), limit)
  }

  /** They have been read, or are gone. */
  settle(accountId: string, remoteIds: readonly string[]): void {
    this.#db
      .prepare('DELETE FROM mail_recheck WHERE account_id = ? AND remote_id IN (SELECT value FROM json_each(?))')
      .run(accountId, JSON.stringify(remoteIds))
  }

  /** It could not be read this time either. */
  postpone(accountId: string, remoteId: string, now = new Date()): void {
    const attempts = this.#db.prepare<unknown[], number>(`
      UPDATE mail_recheck SET attempts = attempts + 1 WHERE account_id = ? AND remote_id = ? RETURNING attempts
    `)
    const waitMs = Math.min(MINUTE_MS * 2 ** (attempts.pluck().get(accountId, remoteId) ?? 0), LONGEST_WAIT_MS)
    this.#db
      .prepare('UPDATE mail_recheck SET due_at = ? WHERE account_id = ? AND remote_id = ?')
      .run(new Date(now.getTime() + waitMs).toISOString(), accountId, remoteId)
  }
}
