import { type Prepare, preparedOnce } from '../../db/prepared-once.ts'
import type { Db } from '../../db/store.ts'
import type { MailAddress, MessageInput } from '../../mail-source.ts'
import { legibleText } from '../../text/legible-text.ts'
import { textStart } from '../../text/text-start.ts'
import { returnToChaser, withdrawAnswered } from '../compose/withdrawn-drafts.ts'
import { MessagePlaces } from './message-places.ts'
import { MessageWriter } from './message-writer.ts'
import { recogniseOwn } from './own-copies.ts'

/** How provider mail enters the store and leaves it. */
export class MailMirror {
  readonly #db: Db
  /** For what is asked of one message after the other. */
  readonly #prepare: Prepare

  constructor(db: Db) {
    this.#db = db
    this.#prepare = preparedOnce(db)
  }

  /**
   * Stores new messages and renews known ones. Returns how many tell the agents something new. With the time at which the
   * provider was asked for them, it passes over those of which the mirror has heard since. `isSought`: the user has searched
   * for them or gone through older mail.
   */
  upsertMessages(messages: readonly MessageInput[], askedAt?: Date, isSought = false): number {
    if (messages.length === 0) return 0
    const news = this.#db.transaction(() => {
      const prepare = preparedOnce(this.#db)
      const places = new MessagePlaces(prepare, isSought)
      const current = askedAt ? messages.filter((message) => !this.#hasHeardSince(askedAt, message)) : messages
      const placed = current.map((message) => places.place(withShortLines(message)))
      new MessageWriter(prepare).write(placed)
      this.#recount(placed.map(({ threadId }) => threadId))
      const placedIds = placed.map(({ messageId }) => messageId)
      const own = recogniseOwn(this.#db, placedIds)
      const news = placed.filter(({ isNews, messageId }) => isNews && !own.has(messageId))
      const newsIds = news.map(({ threadId }) => threadId)
      this.#reopen(newsIds)
      withdrawAnswered(this.#db, JSON.stringify(placed.map(({ threadId }) => threadId)))
      // Copies that were here before have passed for somebody else's mail.
      for (const { messageId } of placed) own.delete(messageId)
      const threadIds = [...newsIds, ...own.values()]
      this.#returnToAgents(threadIds)
      return threadIds.length
    })()
    this.#tidyLater()
    return news
  }

  /** Whether the provider's message is stored, be it as a removed one. */
  holds(accountId: string, remoteId: string): boolean {
    const held = this.#prepare(`
      SELECT 1 FROM provider_message_identity WHERE account_id = ? AND remote_id = ? AND is_current = 1
    `)
    return held.get(accountId, remoteId) !== undefined
  }

  /** Whether the text of the provider's message was read, and is no draft's. */
  hasText(accountId: string, remoteId: string): boolean {
    const read = this.#prepare(`
      SELECT 1 FROM provider_message_identity JOIN message_cache_state USING (message_id)
       WHERE account_id = ? AND remote_id = ? AND is_current = 1 AND body_cached = 1
    `)
    return read.get(accountId, remoteId) !== undefined
  }

  knowsConversation(accountId: string, remoteId: string): boolean {
    const known = this.#prepare('SELECT 1 FROM provider_thread_identity WHERE account_id = ? AND remote_id = ?')
    return known.get(accountId, remoteId) !== undefined
  }

  /** Whether the provider's message shows in the place, or without one anywhere. */
  shows(accountId: string, remoteId: string, placeId?: string): boolean {
    const shown = this.#prepare(`
      SELECT 1 FROM provider_message_identity AS identity JOIN message ON message.id = identity.message_id
       WHERE identity.account_id = @accountId AND identity.remote_id = @remoteId AND is_current = 1 AND deleted_at IS NULL
         AND (@placeId IS NULL OR EXISTS (
           SELECT 1 FROM message_location WHERE message_id = message.id AND location_id = @placeId
         ))
    `)
    return shown.get({ accountId, remoteId, placeId: placeId ?? null }) !== undefined
  }

  /**
   * Whether the provider's message shows with its text in that folder of the provider's, and is read or not. What a change has
   * found in Junk still has to leave the mirror.
   */
  showsAs(accountId: string, remoteId: string, folderId: string, isRead: boolean): boolean {
    const shown = this.#prepare(`
      SELECT 1
        FROM provider_message_identity AS identity
        JOIN message_cache_state USING (message_id)
        JOIN message ON message.id = message_id
        JOIN message_location USING (message_id)
        JOIN mail_location AS place ON place.id = location_id
       WHERE identity.account_id = ? AND identity.remote_id = ? AND is_current = 1 AND body_cached = 1
         AND deleted_at IS NULL AND place.remote_id = ? AND is_read = ?
         AND coalesce(lower(system_role), '') <> 'junkemail'
    `)
    return shown.get(accountId, remoteId, folderId, isRead ? 1 : 0) !== undefined
  }

  /** When the oldest of the provider's messages came, or null when the mirror holds none of them. */
  oldestOf(accountId: string, remoteIds: readonly string[]): string | null {
    const oldest = this.#db.prepare<unknown[], string | null>(`
      SELECT min(received_at) FROM message
       WHERE id IN (${LOCAL_IDS}) AND +deleted_at IS NULL -- without the plus the engine looks at all mail first
    `)
    return oldest.pluck().get({ ids: JSON.stringify(remoteIds), accountId }) ?? null
  }

  /** Returns how many were there. With an account the ids are the provider's, without one they are local. */
  markDeleted(ids: readonly string[], accountId?: string): number {
    if (ids.length === 0) return 0
    const removed = this.#db.transaction(() => {
      const bury = this.#db.prepare<unknown[], { id: string; thread_id: string }>(`
        UPDATE message SET deleted_at = @now, folder_id = NULL
         WHERE id IN (${LOCAL_IDS}) AND deleted_at IS NULL
        RETURNING id, thread_id
      `)
      const now = new Date().toISOString()
      const buried = bury.all({ ids: JSON.stringify(ids), accountId: accountId ?? null, now })
      // A draft stays known as one: each change replaces it, and whoever still names the old one means the mail before it.
      const leave = this.#db.prepare(`
        DELETE FROM message_location
         WHERE message_id IN (SELECT value FROM json_each(?))
           AND location_id NOT IN (SELECT id FROM mail_location WHERE lower(system_role) = 'drafts')
      `)
      leave.run(JSON.stringify(buried.map(({ id }) => id)))
      this.#recount(buried.map((message) => message.thread_id))
      return buried.length
    })()
    this.#tidyLater()
    return removed
  }

  /**
   * The mail that a listing lacks although it lies there as far as the mirror knows, under the provider's ids. It may be
   * gone or only have been filed elsewhere. There can be so much mail that this goes in steps, between which others can
   * have their turn.
   */
  *unlisted({ accountId, placeId, listedIds, oldest = '', newest = '~' }: Listing): Generator<string[]> {
    const listed = new Set(listedIds)
    const step = this.#db.prepare<unknown[], HeldMessage>(`
      SELECT id, received_at AS receivedAt,
             CASE WHEN @placeId IS NULL OR EXISTS (
               SELECT 1 FROM message_location WHERE message_id = message.id AND location_id = @placeId
             ) THEN (
               SELECT remote_id FROM provider_message_identity WHERE message_id = message.id AND is_current = 1
             ) END AS remoteId
        FROM message INDEXED BY speed_message_dates
       WHERE account_id = @accountId AND deleted_at IS NULL
         AND received_at BETWEEN @oldest AND @newest AND (received_at, id) < (@receivedAt, @id)
       ORDER BY received_at DESC, id DESC
       LIMIT 500
    `)
    let last: Pick<HeldMessage, 'id' | 'receivedAt'> | undefined = { id: '', receivedAt: '~' }
    while (last) {
      const messages = step.all({ ...last, accountId, placeId: placeId ?? null, oldest, newest })
      yield messages.flatMap(({ remoteId }) => (remoteId === null || listed.has(remoteId) ? [] : remoteId))
      last = messages.at(-1)
    }
  }

  /**
   * What changed goes to the store's log first. To move it into the file takes half as long as writing it did, so that gets a
   * step of its own, when the transaction around all this has ended. While a backup is made, another connection does it.
   */
  #tidyLater(): void {
    setImmediate(() => {
      const isMine = this.#db.open && this.#db.pragma('wal_autocheckpoint', { simple: true }) !== 0
      if (isMine) this.#db.pragma('wal_checkpoint(PASSIVE)')
    })
  }

  /** Whether a sync or a change of the user's has told since then how the message stands. */
  #hasHeardSince(time: Date, { accountId, providerMessageId }: MessageInput): boolean {
    const heard = this.#prepare(`
      SELECT 1
        FROM provider_message_identity AS identity
        JOIN message ON message.id = identity.message_id
        LEFT JOIN message_cache_state AS state ON state.message_id = message.id
       WHERE identity.account_id = @accountId AND identity.remote_id = @remoteId AND is_current = 1
         AND (verified_at >= @time OR deleted_at >= @time)
    `)
    return heard.get({ accountId, remoteId: providerMessageId ?? null, time: time.toISOString() }) !== undefined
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

  /** What the agents decided about these threads was decided without what is known now. */
  #returnToAgents(threadIds: readonly string[]): void {
    const ids = JSON.stringify(threadIds)
    this.#db
      .prepare(`
        UPDATE classification SET superseded_by = id
         WHERE thread_id IN (SELECT value FROM json_each(?)) AND superseded_by IS NULL
      `)
      .run(ids)
    this.#db.prepare('DELETE FROM agent_scan WHERE thread_id IN (SELECT value FROM json_each(?))').run(ids)
  }

  /** The user was done with these threads, or waited, without the new mail. */
  #reopen(threadIds: readonly string[]): void {
    const ids = JSON.stringify(threadIds)
    this.#db
      .prepare(`
        UPDATE thread
           SET tracked = 0, status = CASE status WHEN 'completed' THEN 'active' ELSE status END, snoozed_until = NULL
         WHERE id IN (SELECT value FROM json_each(?))
      `)
      .run(ids)
    returnToChaser(this.#db, ids)
  }
}

/** A line of 20,000 letters keeps a window busy for seconds wherever it shows. */
const LONGEST_LINE = 1000

function withShortLines(message: MessageInput): MessageInput {
  const { from, replyTo, to, cc, subject, attachments } = message
  return {
    ...message,
    from: from && withShortName(from),
    replyTo: replyTo.map(withShortName),
    to: to.map(withShortName),
    cc: cc.map(withShortName),
    subject: subject && shortLine(subject),
    attachments: attachments?.map((file) => ({ ...file, filename: shortLine(file.filename) })),
  }
}

/** No server takes mail for so long an address. Its beginning could be somebody else's. */
function withShortName({ name, address }: MailAddress): MailAddress {
  return { name: name && shortLine(name), address: address && address.length > LONGEST_LINE ? undefined : address }
}

function shortLine(text: string): string {
  return textStart(legibleText(text), LONGEST_LINE)
}

/** What the provider lists of a place. */
export interface Listing {
  readonly accountId: string
  /** Our id of the place. Absent: all mail. */
  readonly placeId?: string
  /** The provider's ids. */
  readonly listedIds: readonly string[]
  /** What part of the place it is, by the time of its mail. Absent: all. */
  readonly oldest?: string
  readonly newest?: string
}

interface HeldMessage {
  readonly id: string
  readonly receivedAt: string
  /** Null for a message that lies elsewhere. */
  readonly remoteId: string | null
}

/** The messages that `@ids` name. An id that the account's provider doesn't know is taken as a local one. */
const LOCAL_IDS = `
  SELECT coalesce(identity.message_id, given.value)
    FROM json_each(@ids) AS given
    LEFT JOIN provider_message_identity AS identity
           ON identity.account_id = @accountId AND identity.remote_id = given.value AND identity.is_current = 1
`
