import { preparedOnce } from '../../db/prepared-once.ts'
import type { Db } from '../../db/store.ts'
import type { MessageInput } from '../../mail-source.ts'
import { MessagePlaces } from './message-places.ts'
import { MessageWriter } from './message-writer.ts'

/** How provider mail enters the store and leaves it. */
export class MailMirror {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** Stores new messages and renews known ones. Returns how many were given. */
  upsertMessages(messages: readonly MessageInput[]): number {
    if (messages.length === 0) return 0
    this.#db.transaction(() => {
      const prepare = preparedOnce(this.#db)
      const places = new MessagePlaces(prepare)
      const placed = messages.map((message) => places.place(message))
      new MessageWriter(prepare).write(placed)
      this.#recount(placed.map(({ threadId }) => threadId))
      this.#returnToAgents(placed.filter(({ isNews }) => isNews).map(({ threadId }) => threadId))
    })()
    this.#tidyLater()
    return messages.length
  }

  /**
   * Removes messages, and returns how many were there. A folder that reports a removal speaks for itself only: a move
   * arrives as a removal from one and an addition to another, in either order. With an account the ids are the
   * provider's, without one they are local.
   */
  markDeleted(ids: readonly string[], fromFolderId?: string, accountId?: string): number {
    if (ids.length === 0) return 0
    return this.#db.transaction(() => {
      const bury = this.#db.prepare<unknown[], { thread_id: string }>(`
        UPDATE message SET deleted_at = @now
         WHERE id IN (${LOCAL_IDS})
           AND deleted_at IS NULL
           AND (@fromFolderId IS NULL OR folder_id IS NULL OR folder_id = @fromFolderId)
        RETURNING thread_id
      `)
      const buried = bury.all({
        ids: JSON.stringify(ids),
        accountId: accountId ?? null,
        fromFolderId: fromFolderId ?? null,
        now: new Date().toISOString(),
      })
      this.#recount(buried.map((message) => message.thread_id))
      return buried.length
    })()
  }

  /**
   * Removes what a full listing of the folder no longer holds. A capped listing says nothing about mail that is older
   * than its oldest message. A folder can hold so much that this goes in steps, between which others can have their turn:
   * each gives the number of messages that it removed.
   */
  *reconcileFolder(
    accountId: string,
    folderId: string,
    keptIds: readonly string[],
    capped: boolean,
  ): Generator<number> {
    const kept = new Set(keptIds)
    const filed = this.#db.prepare<unknown[], FiledMessage>(`
      SELECT id, received_at AS receivedAt,
             (SELECT json_group_array(remote_id) FROM provider_message_identity WHERE message_id = message.id) AS remoteIds
        FROM message
       WHERE folder_id = ? AND account_id = ? AND deleted_at IS NULL AND (received_at, id) > (?, ?)
       ORDER BY received_at, id
       LIMIT 50
    `)
    const oldest = capped ? this.#oldestOf(accountId, folderId, keptIds) : ''
    if (oldest === null) return
    let messages = filed.all(folderId, accountId, oldest, '')
    for (let last = messages.at(-1); last; last = messages.at(-1)) {
      const left = messages.filter(
        ({ id, remoteIds }) => ![id, ...JSON.parse(remoteIds)].some((name) => kept.has(name)),
      )
      const ids = left.map(({ id }) => id)
      yield this.markDeleted(ids, folderId)
      messages = filed.all(folderId, accountId, last.receivedAt, last.id)
    }
  }

  /** When the oldest of these messages came, or null when the folder holds none of them. */
  #oldestOf(accountId: string, folderId: string, ids: readonly string[]): string | null {
    const oldest = this.#db.prepare<unknown[], string | null>(`
      SELECT min(received_at) FROM message
       WHERE id IN (${LOCAL_IDS}) AND account_id = @accountId AND folder_id = @folderId AND deleted_at IS NULL
    `)
    return oldest.pluck().get({ ids: JSON.stringify(ids), accountId, folderId }) ?? null
  }

  /**
   * New mail goes to the store's log first. To move it into the file takes half as long as writing it did, so that gets a
   * step of its own, when the transaction around all this has ended.
   */
  #tidyLater(): void {
    setImmediate(() => {
      if (this.#db.open) this.#db.pragma('wal_checkpoint(PASSIVE)')
    })
  }

  #recount(threadIds: readonly string[]): void {
    this.#db
      .prepare(`
        UPDATE thread
           SET message_count = (SELECT count(*) FROM message WHERE thread_id = thread.id AND deleted_at IS NULL)
         WHERE id IN (SELECT value FROM json_each(?))
      `)
      .run(JSON.stringify(threadIds))
  }

  /** What the agents and the user decided about these threads was decided without the new mail. */
  #returnToAgents(threadIds: readonly string[]): void {
    const ids = JSON.stringify(threadIds)
    this.#db
      .prepare(`
        UPDATE classification SET superseded_by = id
         WHERE thread_id IN (SELECT value FROM json_each(?)) AND superseded_by IS NULL
      `)
      .run(ids)
    this.#db.prepare('DELETE FROM agent_scan WHERE thread_id IN (SELECT value FROM json_each(?))').run(ids)
    this.#db
      .prepare(`
        UPDATE thread
           SET tracked = 0, status = CASE status WHEN 'completed' THEN 'active' ELSE status END, snoozed_until = NULL
         WHERE id IN (SELECT value FROM json_each(?))
      `)
      .run(ids)
  }
}

interface FiledMessage {
  readonly id: string
  readonly receivedAt: string
  /** As JSON: all that the provider has ever called it. */
  readonly remoteIds: string
}

/** The messages that `@ids` name. An id that the account's provider doesn't know is taken as a local one. */
const LOCAL_IDS = `
  SELECT coalesce(identity.message_id, given.value)
    FROM json_each(@ids) AS given
    LEFT JOIN provider_message_identity AS identity
           ON identity.account_id = @accountId AND identity.remote_id = given.value
`
