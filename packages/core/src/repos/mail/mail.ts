import type { Db } from '../../db/store.ts'
import type { ThreadStatus } from '../agents/classification.ts'
import { unscanned } from '../agents/scans.ts'
import { type DraftKind, type LiveDraftState, NEWEST_LIVE_DRAFT, STALE_DRAFT } from '../compose/draft-item.ts'
import { IN_CONNECTED_MAILBOX } from '../mailbox/accounts.ts'
import { FoundMessages } from './found-messages.ts'
import { beginningOfWord, searchedWords, textAround } from './fts-query.ts'
import type { MailRoute } from './mail-route.ts'

export const REVIEW_HORIZON_DAYS = 30

/** Threads that were last active before it are not taken up by the agents. */
export function reviewHorizon(days = REVIEW_HORIZON_DAYS, from = new Date()): string {
  return new Date(from.getTime() - days * 86_400_000).toISOString()
}

/**
 * For queries on `message`. Mailboxes keep what the user has not sent yet inside the conversation. To quote that would show
 * somebody words that they were never sent, and agents would take the thread for answered.
 */
export const IN_DRAFTS = `
  EXISTS (
    SELECT 1
      FROM message_location JOIN mail_location AS location ON location.id = message_location.location_id
     WHERE message_location.message_id = message.id AND lower(location.system_role) = 'drafts'
  )`

/** Mail that the user wrote. */
export interface SentMessage {
  readonly subject: string | null
  readonly bodyText: string
  readonly receivedAt: string
  readonly toJson: string | null
}

/** A thread in the queue of an agent. */
export interface WaitingThread {
  readonly id: string
  readonly subject: string | null
  readonly message_count: number
  readonly last_message_at: string
  readonly tracked: number
  readonly status: ThreadStatus
}

export interface ThreadMessageRow {
  readonly id: string
  readonly thread_id: string
  readonly from_name: string | null
  readonly from_address: string | null
  readonly subject: string | null
  readonly preview: string | null
  readonly body_text: string | null
  readonly body_rich_json: string | null
  readonly received_at: string
  readonly is_from_me: number
  readonly is_read: number
  readonly has_attachments: number
  readonly attachment_text: string | null
  readonly web_link: string | null
}

export interface MessageAttachmentRow {
  readonly id: string
  readonly message_id: string
  readonly provider_attachment_id: string
  readonly filename: string
  readonly mime_type: string | null
  readonly size_bytes: number | null
  readonly is_inline: number
}

export interface SearchHit {
  readonly messageId: string
  readonly threadId: string
  readonly subject: string | null
  readonly fromName: string | null
  readonly fromAddress: string | null
  readonly receivedAt: string
  readonly snippet: string
}

export interface MailListFilter {
  readonly includeHidden?: boolean
  readonly route?: MailRoute
}

export interface MailListRow {
  readonly id: string
  readonly thread_id: string
  readonly from_name: string | null
  readonly from_address: string | null
  readonly subject: string | null
  readonly preview: string | null
  readonly received_at: string
  readonly has_attachments: number
  readonly web_link: string | null
  /** 0 also while the user has marked the thread unread. */
  readonly is_read: number
  readonly tracked: number
  readonly thread_status: ThreadStatus
  readonly branch: string | null
  readonly vendor: string | null
  readonly hidden: number
  readonly marked_unread: number
  /** Of the thread's newest draft that waits for the user. */
  readonly draft_kind: DraftKind | null
  readonly draft_state: LiveDraftState | null
  /** 1 when somebody wrote after that draft was last touched. */
  readonly draft_stale: number | null
}

export interface RouteCount {
  readonly name: string
  readonly threads: number
}

/**
 * No agent has judged the thread as it is now, and somebody else wrote on it. A thread whose last word is the user's own
 * counts too.
 */
const FOR_THE_REVIEWER = `
  FROM thread
 WHERE last_message_at >= @since AND status <> 'completed' AND hidden_at IS NULL AND ${IN_CONNECTED_MAILBOX}
   AND NOT EXISTS (SELECT 1 FROM classification WHERE thread_id = thread.id AND superseded_by IS NULL)
   AND EXISTS (SELECT 1 FROM message WHERE thread_id = thread.id AND deleted_at IS NULL AND is_from_me = 0)`

const FOR_THE_SORTER = `
  FROM thread
 WHERE last_message_at >= @since AND ${unscanned('sorter', 'thread')} AND ${IN_CONNECTED_MAILBOX}
   AND EXISTS (SELECT 1 FROM message WHERE thread_id = thread.id AND deleted_at IS NULL)`

/** The mirrored mail as the reader, the searches and the agents see it. `MailMirror` writes it. */
export class MailRepo {
  readonly #db: Db
  readonly #found: FoundMessages

  constructor(db: Db) {
    this.#db = db
    this.#found = new FoundMessages(db)
  }

  accountIdForThread(threadId: string): string | null {
    return (
      this.#db.prepare<[string], string>('SELECT account_id FROM thread WHERE id = ?').pluck().get(threadId) ?? null
    )
  }

  /** Those of the threads that are in the account's mailbox. */
  threadsOfAccount(accountId: string, threadIds: readonly string[]): Set<string> {
    // CROSS keeps the order of the two: an account has many thousand threads.
    const threads = this.#db.prepare<[string, string], string>(`
      SELECT thread.id FROM json_each(?) CROSS JOIN thread ON thread.id = value WHERE thread.account_id = ?
    `)
    return new Set(threads.pluck().all(JSON.stringify(threadIds), accountId))
  }

  /** Null for a blank one, too. */
  threadSubject(threadId: string): string | null {
    const subject = this.#db.prepare<[string], string | null>('SELECT subject FROM thread WHERE id = ?').pluck()
    return subject.get(threadId)?.trim() || null
  }

  /** The oldest first. */
  threadMessages(threadId: string): ThreadMessageRow[] {
    const messages = this.#db.prepare<[string], ThreadMessageRow>(`
      SELECT id, thread_id, from_name, from_address, subject, preview, body_text, body_rich_json, received_at,
             is_from_me, is_read, has_attachments, attachment_text, web_link
        FROM message
       WHERE thread_id = ? AND deleted_at IS NULL
       ORDER BY received_at, rowid
    `)
    return messages.all(threadId)
  }

  /** Of all messages of the thread, each in its own order. */
  threadAttachments(threadId: string): MessageAttachmentRow[] {
    const attachments = this.#db.prepare<[string], MessageAttachmentRow>(`
      SELECT message_attachment.*
        FROM message JOIN message_attachment ON message_id = message.id
       WHERE thread_id = ?
       ORDER BY message_attachment.rowid
    `)
    return attachments.all(threadId)
  }

  messageAttachments(messageId: string): MessageAttachmentRow[] {
    return this.#db
      .prepare<[string], MessageAttachmentRow>('SELECT * FROM message_attachment WHERE message_id = ? ORDER BY rowid')
      .all(messageId)
  }

  /** What a reply on the thread answers, or null when no message says its Message-ID. */
  latestInternetMessageId(threadId: string): string | null {
    const latest = this.#db.prepare<[string], string>(`
      SELECT internet_message_id FROM message
       WHERE thread_id = ? AND deleted_at IS NULL AND internet_message_id IS NOT NULL
       ORDER BY received_at DESC, rowid DESC
       LIMIT 1
    `)
    return latest.pluck().get(threadId) ?? null
  }

  /** The newest message of each thread that holds all the words, the newest first. */
  search(text: string, limit = 50): SearchHit[] {
    const found = this.#found.find(text)
    if (!found) return []
    const hits = this.#db.prepare<unknown[], Omit<SearchHit, 'snippet'> & { readonly rowid: number }>(`
      SELECT message.rowid, id AS messageId, thread_id AS threadId, subject, from_name AS fromName,
             from_address AS fromAddress, received_at AS receivedAt
        FROM message ${found === 'many' ? 'INDEXED BY speed_message_dates' : ''}
       WHERE deleted_at IS NULL AND rowid IN (SELECT message FROM found)
         AND NOT EXISTS (
           SELECT 1 FROM message AS later INDEXED BY speed_message_list
            WHERE later.thread_id = message.thread_id AND later.deleted_at IS NULL
              AND (later.received_at, later.rowid) > (message.received_at, message.rowid)
              AND later.rowid IN (SELECT message FROM found)
         )
       ORDER BY received_at DESC, id DESC
       LIMIT @limit
    `)
    const shown = hits.all({ limit })
    const snippets = this.#snippets(
      text,
      shown.map(({ rowid }) => rowid),
    )
    return shown.map(({ rowid, ...hit }) => ({ ...hit, snippet: snippets.get(rowid) ?? '' }))
  }

  /** The Reviewer's queue, the latest mail first. A limit of -1 gives all of it, here and below. */
  unclassifiedThreads(limit = 50, since = reviewHorizon()): WaitingThread[] {
    return this.#waiting(FOR_THE_REVIEWER, limit, since)
  }

  unclassifiedCount(since = reviewHorizon()): number {
    return this.#count(FOR_THE_REVIEWER, { since })
  }

  /** The Sorter's queue. It takes threads that are completed, hidden or not yet judged, too. */
  unroutedThreads(limit = 50, since = reviewHorizon()): WaitingThread[] {
    return this.#waiting(FOR_THE_SORTER, limit, since)
  }

  unroutedCount(since = reviewHorizon()): number {
    return this.#count(FOR_THE_SORTER, { since })
  }

  /** Files the thread under both at once: what is left out is cleared. Returns null when nothing changed. */
  setRoute(
    threadId: string,
    route: { readonly branch?: string; readonly vendor?: string },
  ): { previousBranch: string | null; previousVendor: string | null } | null {
    const labels = this.#db.prepare<[string], { branch: string | null; vendor: string | null }>(
      'SELECT branch, vendor FROM thread WHERE id = ?',
    )
    const previous = labels.get(threadId)
    const branch = route.branch?.trim() || null
    const vendor = route.vendor?.trim() || null
    if (!previous || (previous.branch === branch && previous.vendor === vendor)) return null
    this.#db.prepare('UPDATE thread SET branch = ?, vendor = ? WHERE id = ?').run(branch, vendor, threadId)
    return { previousBranch: previous.branch, previousVendor: previous.vendor }
  }

  /** The labels on threads that are not hidden, those with the most threads first. */
  routeCounts(): { branches: RouteCount[]; vendors: RouteCount[] } {
    const counts = (label: 'branch' | 'vendor') =>
      this.#db
        .prepare<[], RouteCount>(`
          SELECT ${label} AS name, count(*) AS threads FROM thread INDEXED BY speed_thread_${label}
           WHERE ${label} IS NOT NULL AND hidden_at IS NULL
           GROUP BY ${label}
           ORDER BY threads DESC, name
        `)
        .all()
    return { branches: counts('branch'), vendors: counts('vendor') }
  }

  /** In the order of `routeCounts`, so that the form of a name that most threads have is found first. */
  knownRouteLabels(): { branches: string[]; vendors: string[] } {
    const { branches, vendors } = this.routeCounts()
    return { branches: branches.map(({ name }) => name), vendors: vendors.map(({ name }) => name) }
  }

  /** All mail, the newest first. */
  recentMessages(limit = 200, filter: MailListFilter = {}): MailListRow[] {
    const recent = this.#db.prepare<unknown[], MailListRow>(`
      SELECT message.id, message.thread_id, message.from_name, message.from_address, message.subject, message.preview,
             message.received_at, message.has_attachments, message.web_link,
             message.is_read AND thread.marked_unread_at IS NULL AS is_read,
             thread.tracked, thread.status AS thread_status, thread.branch, thread.vendor,
             thread.hidden_at IS NOT NULL AS hidden, thread.marked_unread_at IS NOT NULL AS marked_unread,
             draft.kind AS draft_kind, draft.state AS draft_state,
             CASE WHEN draft.id IS NOT NULL THEN ${STALE_DRAFT} END AS draft_stale
        FROM message INDEXED BY speed_message_dates
        JOIN thread ON thread.id = message.thread_id
        LEFT JOIN draft ON draft.rowid = ${NEWEST_LIVE_DRAFT}
       WHERE ${listed(filter)}
       ORDER BY message.received_at DESC, message.rowid DESC
       LIMIT @limit
    `)
    return recent.all({ limit, route: filter.route?.name })
  }

  /** How many messages `recentMessages` would give without its limit. */
  recentMailCount({ includeHidden, route }: MailListFilter = {}): number {
    const count = this.#db.prepare<unknown[], number>(`
      SELECT coalesce(sum(message_count), 0) FROM thread
       WHERE ${includeHidden ? 'true' : 'hidden_at IS NULL'} AND ${route ? `${route.kind} = @route` : 'true'}
    `)
    return count.pluck().get({ route: route?.name }) ?? 0
  }

  /** Of messages, without those of hidden threads. */
  messageCountsByTracked(): { all: number; tracked: number; untracked: number } {
    const counts = this.#db.prepare<[], { all: number; tracked: number; untracked: number }>(`
      SELECT coalesce(sum(message_count), 0) AS "all",
             coalesce(sum(message_count) FILTER (WHERE tracked = 1), 0) AS tracked,
             coalesce(sum(message_count) FILTER (WHERE tracked = 0), 0) AS untracked
        FROM thread
       WHERE hidden_at IS NULL
    `)
    return counts.get() as { all: number; tracked: number; untracked: number } // an aggregate always has its one row
  }

  /** Of threads, with the hidden ones. */
  trackedCounts(): { tracked: number; untracked: number } {
    return {
      tracked: this.#count('FROM thread WHERE tracked = 1'),
      untracked: this.#count('FROM thread WHERE tracked = 0'),
    }
  }

  /**
   * From an index of these messages alone: in that of all mail the whole search would be made once more. A word that is found
   * twice as often takes four times as long, so it holds only what stands around the first one.
   */
  #snippets(text: string, rowids: readonly number[]): Map<number, string> {
    this.#db.exec(`
      CREATE VIRTUAL TABLE IF NOT EXISTS temp.shown USING fts5 (subject, body, sender, tokenize = 'unicode61');
      DELETE FROM shown;
    `)
    const words = searchedWords(text)
    const body = this.#db.prepare<[number], string | null>('SELECT body FROM message_fts WHERE rowid = ?').pluck()
    const fill = this.#db.prepare(`
      INSERT INTO shown (rowid, subject, body, sender) SELECT rowid, subject, ?, sender FROM message_fts WHERE rowid = ?
    `)
    for (const rowid of rowids) fill.run(textAround(words, body.get(rowid) ?? ''), rowid)
    const snippets = this.#db.prepare<[string], [number, string]>(`
      SELECT rowid, snippet(shown, -1, '', '', '…', 14) FROM shown WHERE shown MATCH ?
    `)
    return new Map(snippets.raw().all(words.map(beginningOfWord).join(' OR ')))
  }

  /** The user's own messages that say something. `oldest` is null when there are none. */
  sentMail(before = '9999'): { messages: number; oldest: string | null } {
    const sent = this.#db.prepare<[string], { messages: number; oldest: string | null }>(`
      SELECT count(*) AS messages, min(received_at) AS oldest
        FROM message INDEXED BY speed_sent_mail
       WHERE is_from_me = 1 AND deleted_at IS NULL AND body_text <> '' AND received_at <= ?
    `)
    return sent.get(before) as { messages: number; oldest: string | null } // an aggregate always has its one row
  }

  /** The newest first. `before` keeps the list as it is while more is sent. */
  sentMessages({ before, limit, offset = 0 }: { before: string; limit: number; offset?: number }): SentMessage[] {
    const sent = this.#db.prepare<unknown[], SentMessage>(`
      SELECT subject, body_text AS bodyText, received_at AS receivedAt, to_json AS toJson
        FROM message INDEXED BY speed_sent_mail
       WHERE is_from_me = 1 AND deleted_at IS NULL AND body_text <> '' AND received_at <= ?
       ORDER BY received_at DESC, id
       LIMIT ? OFFSET ?
    `)
    return sent.all(before, limit, offset)
  }

  /** The address that the user writes from, in lower case. It can differ from the name that they sign in with. */
  usualSender(accountId: string): string | null {
    const usual = this.#db.prepare<[string], string>(`
      SELECT lower(from_address) AS address
        FROM (SELECT from_address FROM message INDEXED BY speed_sent_mail
               WHERE is_from_me = 1 AND deleted_at IS NULL AND body_text <> '' AND from_address <> ''
                 AND account_id = ?
               ORDER BY received_at DESC LIMIT 100)
       GROUP BY address ORDER BY count(*) DESC LIMIT 1
    `)
    return usual.pluck().get(accountId) ?? null
  }

  /** How the user's own mail of late names its sender, the usual name first. */
  ownSenders(accountId: string): { name: string | null; address: string | null }[] {
    const senders = this.#db.prepare<[string], { name: string | null; address: string | null }>(`
      SELECT from_name AS name, from_address AS address
        FROM (SELECT from_name, from_address FROM message INDEXED BY speed_sent_mail
               WHERE is_from_me = 1 AND deleted_at IS NULL AND body_text <> '' AND account_id = ?
               ORDER BY received_at DESC LIMIT 100)
       GROUP BY name, address ORDER BY count(*) DESC, name, address
    `)
    return senders.all(accountId)
  }

  #waiting(queue: string, limit: number, since: string): WaitingThread[] {
    const waiting = this.#db.prepare<unknown[], WaitingThread>(`
      SELECT id, subject, message_count, last_message_at, tracked, status
      ${queue}
       ORDER BY last_message_at DESC, rowid DESC
       LIMIT @limit
    `)
    return waiting.all({ limit, since })
  }

  #count(rows: string, values: object = {}): number {
    return this.#db.prepare<unknown[], number>(`SELECT count(*) ${rows}`).pluck().get(values) ?? 0
  }
}

/** Whether a message is in the list of all mail. */
function listed({ includeHidden, route }: MailListFilter): string {
  return [
    'message.deleted_at IS NULL',
    ...(includeHidden ? [] : ['message.thread_id NOT IN (SELECT id FROM thread WHERE hidden_at IS NOT NULL)']),
    ...(route ? [`message.thread_id IN (SELECT id FROM thread WHERE ${route.kind} = @route)`] : []),
  ].join(' AND ')
}
