import { randomUUID } from 'node:crypto'
import type { Db } from '../../db/store.ts'
import { atOnce, type Steps } from '../../in-steps.ts'
import type {
  MailProvider,
  ProviderConversationSnapshot,
  ProviderLocation,
  ProviderMessageState,
} from '../../mail-source.ts'
import { FoundMessages } from '../mail/found-messages.ts'
import { ListCount } from './list-count.ts'
import { MailboxLog } from './mailbox-log.ts'
import {
  type ConversationItem,
  type ConversationRow,
  conversationCountSql,
  conversationsSql,
  isByDate,
  isOfAllMail,
  type MailboxQuery,
  type QueryValues,
  queryValues,
  type Reach,
  threadIdsSql,
  threadsInOrder,
  toConversation,
} from './mailbox-query.ts'
import { threadRanges } from './thread-ranges.ts'

export type { MailboxOperation, OperationStatus, OperationUpdate, ProviderList } from './mailbox-log.ts'
export type { ConversationItem, MailboxQuery, MailSort } from './mailbox-query.ts'

/** A folder or label of the mailbox, under our own id. */
export interface MailLocation {
  readonly id: string
  readonly remoteId: string
  readonly displayName: string
  readonly kind: 'folder' | 'label' | 'virtual'
  readonly parentId: string | null
  /** "inbox", "sentitems" and the like; null for the user's own. */
  readonly systemRole: string | null
  readonly watched: boolean
  readonly canMoveTo: boolean
}

export interface LabelState {
  readonly locationId: string
  /** How many of the thread's messages carry the label. */
  readonly state: 'all' | 'some' | 'none'
}

export type RemoteIdFormat = 'provider' | 'gmail' | 'rest' | 'rest-immutable'

type MailLocationRow = Omit<MailLocation, 'watched' | 'canMoveTo'> & {
  readonly watched: number
  readonly canMoveTo: number
}

type MessageStateRow = Omit<ProviderMessageState, 'isRead' | 'isFromMe' | 'locations'> & {
  readonly isRead: number
  readonly isFromMe: number
  readonly locations: string
}

/** To go through so many keeps others waiting for no longer than they should. */
const THREADS_AT_ONCE = 15_000

/**
 * Further down a list its order is found at once. In steps, each would give as many threads as the list has up to there, and
 * to sort all those takes longest.
 */
const FAR_DOWN = 1000

/** With fewer, each is looked up. More are found sooner on a way through all mail. */
const MANY = 2000

/** The mailbox as its own folders and labels show it, and what is needed to change it at the provider. */
export class MailboxRepo extends MailboxLog {
  readonly #db: Db
  readonly #found: FoundMessages
  /** Of the list that was counted last. Its later pages are then found from its end. */
  readonly #count: ListCount

  constructor(db: Db) {
    super(db)
    this.#db = db
    this.#found = new FoundMessages(db)
    this.#count = new ListCount(db)
  }

  /** Inbox, Sent and Archive first, then by name. */
  locations(accountId: string): MailLocation[] {
    const locations = this.#db.prepare<[string], MailLocationRow>(`
      SELECT id, remote_id AS remoteId, display_name AS displayName, kind, parent_id AS parentId,
             system_role AS systemRole, watched, can_move_to AS canMoveTo
        FROM mail_location
       WHERE account_id = ?
       ORDER BY CASE lower(system_role) WHEN 'inbox' THEN 0 WHEN 'sentitems' THEN 1 WHEN 'archive' THEN 2 ELSE 3 END,
                lower(display_name), id
    `)
    return locations
      .all(accountId)
      .map((row) => ({ ...row, watched: row.watched === 1, canMoveTo: row.canMoveTo === 1 }))
  }

  /** Returns our id of the location. A parent that isn't stored yet is left out: store the list once more. */
  upsertLocation(location: ProviderLocation & { readonly accountId: string }): string {
    const upsert = this.#db.prepare<unknown[], string>(`
      INSERT INTO mail_location (id, account_id, remote_id, kind, display_name, parent_id, system_role, watched, can_move_to)
      VALUES (@id, @accountId, @remoteId, @kind, @displayName,
              (SELECT id FROM mail_location WHERE account_id = @accountId AND remote_id = @parentRemoteId),
              @systemRole, @watched, @canMoveTo)
      ON CONFLICT (account_id, remote_id) DO UPDATE
         SET kind = excluded.kind, display_name = excluded.display_name, parent_id = excluded.parent_id,
             system_role = excluded.system_role, watched = excluded.watched, can_move_to = excluded.can_move_to
      RETURNING id
    `)
    const id = upsert.pluck().get({
      id: randomUUID(),
      accountId: location.accountId,
      remoteId: location.remoteId,
      kind: location.kind,
      displayName: location.displayName,
      parentRemoteId: location.parentRemoteId ?? null,
      systemRole: location.systemRole ?? null,
      watched: location.watched ? 1 : 0,
      canMoveTo: location.canMoveTo ? 1 : 0,
    })
    return id as string // an upsert always returns its row
  }

  locationRemoteId(locationId: string): string | null {
    const remoteId = this.#db.prepare<[string], string>('SELECT remote_id FROM mail_location WHERE id = ?')
    return remoteId.pluck().get(locationId) ?? null
  }

  /** The provider's present id of the message, or null once the message has left the mailbox. */
  messageRemoteId(messageId: string): string | null {
    const remoteId = this.#db.prepare<[string], string>(`
      SELECT coalesce(identity.remote_id, message.id)
        FROM message
        LEFT JOIN provider_message_identity AS identity ON identity.message_id = message.id AND identity.is_current = 1
       WHERE message.id = ? AND message.deleted_at IS NULL
    `)
    return remoteId.pluck().get(messageId) ?? null
  }

  locationByRole(accountId: string, role: string): MailLocation | null {
    const wanted = role.toLowerCase()
    return this.locations(accountId).find(({ systemRole }) => systemRole?.toLowerCase() === wanted) ?? null
  }

  browse(accountId: string, query: MailboxQuery = {}): ConversationItem[] {
    return atOnce(this.browsing(accountId, query))
  }

  /** `browse`, for which all mail is gone through where the list has another order than by date. */
  *browsing(accountId: string, query: MailboxQuery = {}): Steps<ConversationItem[]> {
    const reach = this.#reach(query)
    const values = queryValues(accountId, query)
    if (isByDate(query, reach)) {
      const isFar = values.offset > THREADS_AT_ONCE
      const total = isFar ? yield* this.counting(accountId, query) : this.#count.known(this.#nameOf(accountId, query))
      return this.#pageByDate(query, reach, values, total)
    }
    if (!isOfAllMail(query, reach) || values.offset > FAR_DOWN) {
      return this.#page(conversationsSql(query, reach), values)
    }
    const threadIds = JSON.stringify(yield* this.#candidates(query, reach, values))
    return this.#page(conversationsSql(query, { ...this.#reach(query), few: 'named' }), { ...values, threadIds })
  }

  /** How many conversations `browse` gives from the first page to the last. */
  count(accountId: string, query: MailboxQuery = {}): number {
    return atOnce(this.counting(accountId, query))
  }

  /** `count`, for which all mail may have to be gone through. */
  counting(accountId: string, query: MailboxQuery = {}): Steps<number> {
    const isSplit = isOfAllMail(query, this.#reach(query))
    return this.#count.counting(this.#nameOf(accountId, query), isSplit, (range) => {
      const count = this.#db.prepare<unknown[], number>(conversationCountSql(query, this.#reach(query)))
      return count.pluck().get({ ...queryValues(accountId, query), ...range }) ?? 0
    })
  }

  /** The threads of all that `count` counts, the newest mail first. */
  threadIds(accountId: string, query: MailboxQuery = {}): string[] {
    const threadIds = this.#db.prepare<unknown[], string>(threadIdsSql(query, this.#reach(query)))
    return threadIds.pluck().all(queryValues(accountId, query))
  }

  /** The conversation as the provider last told it. */
  conversation(threadId: string): ProviderConversationSnapshot | null {
    const thread = this.#db.prepare<[string], { remoteThreadId: string; accountId: string; isMarkedUnread: number }>(`
      SELECT coalesce(identity.remote_id, thread.id) AS remoteThreadId, thread.account_id AS accountId,
             thread.marked_unread_at IS NOT NULL AS isMarkedUnread
        FROM thread
        LEFT JOIN provider_thread_identity AS identity
               ON identity.thread_id = thread.id AND identity.account_id = thread.account_id
       WHERE thread.id = ?
    `)
    const found = thread.get(threadId)
    if (!found) return null
    const { remoteThreadId, accountId, isMarkedUnread } = found
    return {
      threadId,
      remoteThreadId,
      accountId,
      localMarkedUnread: isMarkedUnread === 1,
      messages: this.#messageStates(threadId),
    }
  }

  /** When the newest mail of the thread came that was stored by then. Long ago without any. */
  newestMailAt(threadId: string, time: string): string {
    const newest = this.#db.prepare<[string, string], string>(`
      SELECT coalesce(max(received_at), '1970-01-01')
        FROM message
       WHERE thread_id = ? AND ingested_at <= ? AND deleted_at IS NULL
    `)
    return newest.pluck().get(threadId, time) as string // an aggregate always gives a row
  }

  /** How many conversations the provider must be asked about before the mailbox may be changed. */
  pendingWritePreparation(accountId: string, provider: MailProvider): number {
    if (this.#isPrepared(provider)) return 0
    const pending = this.#db.prepare<[string], number>(`
      SELECT count(DISTINCT message.thread_id) ${pendingMessages(provider)}
    `)
    return pending.pluck().get(accountId) ?? 0
  }

  /** The threads of these conversations, the newest mail first. */
  pendingWriteThreads(accountId: string, provider: MailProvider, limit = 32): string[] {
    if (this.#isPrepared(provider)) return []
    const pending = this.#db.prepare<[string, number], string>(`
      SELECT message.thread_id ${pendingMessages(provider)}
       GROUP BY message.thread_id
       ORDER BY max(message.received_at) DESC, message.thread_id
       LIMIT ?
    `)
    return pending.pluck().all(accountId, Math.min(Math.max(1, Math.trunc(limit)), 200))
  }

  /** Of every label of the thread's mailbox. Empty for a thread without mail. */
  labelStates(threadId: string): LabelState[] {
    const labels = this.#db.prepare<unknown[], { locationId: string; labelled: number; total: number }>(`
      WITH live AS (SELECT id FROM message WHERE thread_id = @threadId AND deleted_at IS NULL)
      SELECT label.id AS locationId,
             (SELECT count(*) FROM message_location
               WHERE location_id = label.id AND message_id IN (SELECT id FROM live)) AS labelled,
             (SELECT count(*) FROM live) AS total
        FROM mail_location AS label
       WHERE label.kind = 'label' AND label.account_id = (SELECT account_id FROM thread WHERE id = @threadId)
         AND EXISTS (SELECT 1 FROM live)
    `)
    return labels.all({ threadId }).map(({ locationId, labelled, total }) => ({
      locationId,
      state: labelled === 0 ? 'none' : labelled === total ? 'all' : 'some',
    }))
  }

  /** What is already so is not written: each write of a message renews its entry for searches. */
  setMessageRead(messageId: string, read: boolean): void {
    this.#db
      .prepare('UPDATE message SET is_read = @read WHERE id = @messageId AND is_read <> @read')
      .run({ messageId, read: read ? 1 : 0 })
  }

  /** Marks the thread here only, not in the mailbox. */
  setLocalMarkedUnread(threadId: string, marked: boolean): void {
    this.#db
      .prepare('UPDATE thread SET marked_unread_at = ? WHERE id = ?')
      .run(marked ? new Date().toISOString() : null, threadId)
  }

  /** The provider told all locations of the message. It fails for a message that is not stored. */
  replaceMessageLocations(messageId: string, accountId: string, remoteIds: readonly string[]): void {
    const values = { messageId, accountId, remoteIds: JSON.stringify(remoteIds), now: new Date().toISOString() }
    const enter = this.#db.prepare(`
      INSERT INTO message_location (message_id, location_id)
      SELECT @messageId, id FROM mail_location
       WHERE account_id = @accountId AND remote_id IN (SELECT value FROM json_each(@remoteIds))
    `)
    const file = this.#db.prepare(`
      WITH present AS (
        SELECT folder.id
          FROM mail_location JOIN folder ON folder.id = mail_location.remote_id AND folder.account_id = @accountId
         WHERE mail_location.account_id = @accountId AND remote_id IN (SELECT value FROM json_each(@remoteIds))
         ORDER BY lower(system_role) = 'inbox' DESC, mail_location.rowid
         LIMIT 1
      )
      UPDATE message SET folder_id = (SELECT id FROM present)
       WHERE id = @messageId AND folder_id IS NOT (SELECT id FROM present)
    `)
    const complete = this.#db.prepare(`
      INSERT INTO message_cache_state (message_id, memberships_complete, verified_at) VALUES (@messageId, 1, @now)
      ON CONFLICT (message_id) DO UPDATE SET memberships_complete = 1, verified_at = excluded.verified_at
    `)
    this.#db.transaction(() => {
      this.#db.prepare('DELETE FROM message_location WHERE message_id = ?').run(messageId)
      enter.run(values)
      file.run(values)
      complete.run(values)
    })()
  }

  /** Whether the provider's id of the message stays when the message moves. */
  hasLastingId(messageId: string): boolean {
    const lasting = this.#db.prepare(`
      SELECT 1 FROM provider_message_identity WHERE message_id = ? AND is_current = 1 AND id_format <> 'rest'
    `)
    return lasting.get(messageId) !== undefined
  }

  /** It fails for a message that is not stored, and for an id that another message has. */
  setCurrentRemoteMessageId(messageId: string, accountId: string, remoteId: string, format: RemoteIdFormat): void {
    const write = this.#db.prepare(`
      INSERT INTO provider_message_identity (message_id, account_id, remote_id, id_format, is_current, discovered_at)
      VALUES (?, ?, ?, ?, 1, ?)
      ON CONFLICT (message_id, remote_id) DO UPDATE SET id_format = excluded.id_format, is_current = 1
    `)
    this.#db.transaction(() => {
      this.#db.prepare('UPDATE provider_message_identity SET is_current = 0 WHERE message_id = ?').run(messageId)
      write.run(messageId, accountId, remoteId, format, new Date().toISOString())
    })()
  }

  /**
   * Whether no account has a pending message, which is so nearly always and is asked before each change. Three counts tell
   * it at once, where looking for one would go through all mail.
   */
  #isPrepared(provider: MailProvider): boolean {
    const ready = READY[provider]
    const pending = this.#db.prepare<[], number>(`
      SELECT (SELECT count(*) FROM message)
           - (SELECT count(*) FROM ${ready})
           - (SELECT count(*) FROM message INDEXED BY speed_message_deleted
               WHERE deleted_at IS NOT NULL AND NOT EXISTS (SELECT 1 FROM ${ready} AND message_id = message.id))
    `)
    return pending.pluck().get() === 0
  }

  /** Found from the nearer end of the list, where that is known. */
  #pageByDate(query: MailboxQuery, reach: Reach, values: QueryValues, total: number | null): ConversationItem[] {
    const { offset, limit } = values
    if (total === null || offset <= total / 2) return this.#page(conversationsSql(query, reach), values)
    const rows = Math.min(limit, Math.max(0, total - offset))
    return this.#page(conversationsSql(query, reach, true), { ...values, limit: rows, offset: total - offset - rows })
  }

  /** The first threads of each range. Those on the page are among them. */
  *#candidates(query: MailboxQuery, reach: Reach, values: QueryValues): Steps<string[]> {
    const first = this.#db.prepare<unknown[], string>(threadsInOrder(query, reach)).pluck()
    const threadIds: string[] = []
    for (const range of threadRanges(this.#db, THREADS_AT_ONCE)) {
      this.#reach(query) // others may have searched for something else meanwhile
      threadIds.push(...first.all({ ...values, ...range, offset: 0, limit: values.offset + values.limit }))
      yield
    }
    return threadIds
  }

  #page(sql: string, values: object): ConversationItem[] {
    return this.#db.prepare<unknown[], ConversationRow>(sql).all(values).map(toConversation)
  }

  #reach({ search, locationId, tracked }: MailboxQuery): Reach {
    const found = this.#found.find(search ?? '')
    const isSearch = found !== null
    const isPlace = locationId && !locationId.startsWith('@')
    if (found === 'few') return { isSearch, few: 'found' }
    if (isPlace && this.#areFew('message_location WHERE location_id = ?', locationId)) {
      return { isSearch, few: 'in the place' }
    }
    const isRare = tracked === 'untracked' && this.#areFew('thread INDEXED BY speed_thread_untracked WHERE tracked = 0')
    return { isSearch, few: isRare ? 'untracked' : null }
  }

  #areFew(rows: string, ...values: readonly string[]): boolean {
    const count = this.#db.prepare<unknown[], number>(`
      SELECT count(*) FROM (SELECT 1 FROM ${rows} LIMIT ${MANY})
    `)
    return count.pluck().get(...values) !== MANY
  }

  /** The same for every page of a list, in whatever order, until something changes that isn't noted of threads. */
  #nameOf(accountId: string, { locationId, search, read, attachments, tracked, route }: MailboxQuery): string {
    const othersWrites = this.#db.pragma('data_version', { simple: true })
    const places =
      locationId === '@archive' ? this.locations(accountId).map(({ id, systemRole }) => [id, systemRole]) : []
    return JSON.stringify([othersWrites, places, accountId, locationId, search, read, attachments, tracked, route])
  }

  #messageStates(threadId: string): ProviderMessageState[] {
    const messages = this.#db.prepare<[string], MessageStateRow>(`
      SELECT message.id AS messageId, coalesce(identity.remote_id, message.id) AS remoteId,
             message.is_read AS isRead, message.is_from_me AS isFromMe,
             message.internet_message_id AS internetMessageId,
             (SELECT json_group_array(remote_id ORDER BY remote_id)
                FROM message_location JOIN mail_location ON mail_location.id = location_id
               WHERE message_id = message.id) AS locations
        FROM message
        LEFT JOIN provider_message_identity AS identity ON identity.message_id = message.id AND identity.is_current = 1
       WHERE message.thread_id = ? AND message.deleted_at IS NULL
       ORDER BY message.received_at, message.rowid
    `)
    return messages.all(threadId).map((row) => ({
      ...row,
      isRead: row.isRead === 1,
      isFromMe: row.isFromMe === 1,
      locations: JSON.parse(row.locations),
    }))
  }
}

/**
 * A row for each message that can be changed safely: all labels of a Gmail message are known, and the id of one of
 * Microsoft's stays when it moves.
 */
const READY: Readonly<Record<MailProvider, string>> = {
  google: 'message_cache_state INDEXED BY speed_complete_locations WHERE memberships_complete = 1',
  microsoft: `provider_message_identity INDEXED BY speed_lasting_identity
    WHERE is_current = 1 AND id_format = 'rest-immutable'`,
}

/** The live messages of an account that can't be changed safely. */
function pendingMessages(provider: MailProvider): string {
  return `
    FROM message INDEXED BY speed_message_dates
   WHERE message.account_id = ? AND message.deleted_at IS NULL
     AND NOT EXISTS (SELECT 1 FROM ${READY[provider]} AND message_id = message.id)`
}
