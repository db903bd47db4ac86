import type { ComposeMode } from '../../mail-source.ts'
import type { ThreadStatus } from '../agents/classification.ts'
import type { ComposeState } from '../compose/compose-draft.ts'
import { LIVE_COMPOSE_DRAFT } from '../compose/compose-draft.ts'
import type { FoundAmount } from '../mail/found-messages.ts'
import { parseMailRoute } from '../mail/mail-route.ts'

export type MailSort =
  | 'date_desc'
  | 'date_asc'
  | 'sender_asc'
  | 'sender_desc'
  | 'subject_asc'
  | 'subject_desc'
  | 'unread_first'
  | 'read_first'
  | 'attachments_first'
  | 'no_attachments_first'

export interface MailboxQuery {
  /** A location's id, "@all" or "@archive": mail that lies in no system location. */
  readonly locationId?: string
  readonly search?: string
  readonly read?: 'all' | 'read' | 'unread'
  readonly attachments?: 'all' | 'with' | 'without'
  readonly tracked?: 'all' | 'tracked' | 'untracked'
  /** "branch:" or "vendor:" and a name, in any case. */
  readonly route?: string
  readonly sort?: MailSort
  readonly offset?: number
  readonly limit?: number
}

/** A thread, shown by its newest message that matches. Counts and flags are of all its messages that match. */
export interface ConversationItem {
  readonly threadId: string
  readonly latestMessageId: string
  readonly senderName: string | null
  readonly senderAddress: string | null
  readonly subject: string | null
  readonly preview: string | null
  readonly receivedAt: string
  readonly messageCount: number
  readonly unread: boolean
  readonly hasAttachments: boolean
  readonly tracked: boolean
  readonly status: ThreadStatus
  readonly branch: string | null
  readonly vendor: string | null
  /** The user marked the thread unread here, whatever the mailbox says. */
  readonly markedUnread: boolean
  /** The thread's newest draft in the composer that is still to be sent. */
  readonly draftMode: ComposeMode | null
  readonly draftState: Exclude<ComposeState, 'sent' | 'discarded'> | null
}

type Flag = 'unread' | 'hasAttachments' | 'tracked' | 'markedUnread'

export type ConversationRow = Omit<ConversationItem, Flag> & Readonly<Record<Flag, number>>

export function toConversation(row: ConversationRow): ConversationItem {
  return {
    ...row,
    unread: row.unread === 1,
    hasAttachments: row.hasAttachments === 1,
    tracked: row.tracked === 1,
    markedUnread: row.markedUnread === 1,
  }
}

const MOST_ROWS = 200

/** `message` is the newest message that matches. The flags are of all that do. */
const SORTS: Readonly<Record<MailSort, string>> = {
  date_desc: 'message.received_at DESC',
  date_asc: 'message.received_at ASC',
  sender_asc: `lower(coalesce(nullif(message.from_name, ''), message.from_address, '')) ASC`,
  sender_desc: `lower(coalesce(nullif(message.from_name, ''), message.from_address, '')) DESC`,
  subject_asc: `lower(coalesce(message.subject, '')) ASC`,
  subject_desc: `lower(coalesce(message.subject, '')) DESC`,
  unread_first: 'unread DESC',
  read_first: 'unread ASC',
  attachments_first: 'hasAttachments DESC',
  no_attachments_first: 'hasAttachments ASC',
}

const THREADS_FOUND = 'SELECT thread_id FROM found CROSS JOIN message ON message.rowid = found.message'

const MARKED_UNREAD = 'SELECT id FROM thread WHERE marked_unread_at IS NOT NULL'

/** Mail in one of these is not archived. Mail that lies nowhere is. */
const IN_USE = `
  SELECT id FROM mail_location
   WHERE lower(system_role) IN ('inbox', 'sentitems', 'drafts', 'junkemail', 'deleteditems')`

/** What the query's search has found, or null when it has none. See `FoundMessages`. */
type Found = FoundAmount | null

/** The row that has the maximum, as is all of `message` beside it. Among equal times it is the one stored last. */
const LATEST = 'message.rowid AS latest, max(message.received_at || (1000000000000 + message.rowid))'

const UNREAD = `(count(*) FILTER (WHERE message.is_read = 0) > 0 OR message.thread_id IN (${MARKED_UNREAD}))`

const HAS_ATTACHMENTS = '(count(*) FILTER (WHERE message.has_attachments = 1) > 0)'

/**
 * One page of conversations. The threads on it are found by as little of each as their order needs, and only they get the
 * rest of what is shown. By date they are found without looking at the others.
 */
export function conversationsSql(query: MailboxQuery, found: Found, fromEnd = false): string {
  const page = isByDate(query, found) ? threadsByDate(query, found, fromEnd) : threadsInOrder(query, found)
  return `
    WITH conversations AS (
      SELECT ${LATEST}, count(*) AS messageCount, ${UNREAD} AS unread, ${HAS_ATTACHMENTS} AS hasAttachments
        FROM message INDEXED BY speed_message_list
       WHERE ${matches(query, found, 'message')} AND message.thread_id IN (${page})
       GROUP BY message.thread_id
    )
    SELECT thread.id AS threadId, message.id AS latestMessageId,
           message.from_name AS senderName, message.from_address AS senderAddress,
           message.subject, message.preview, message.received_at AS receivedAt,
           messageCount, unread, hasAttachments,
           thread.tracked, thread.status, thread.branch, thread.vendor,
           thread.marked_unread_at IS NOT NULL AS markedUnread,
           draft.mode AS draftMode, draft.state AS draftState
      FROM conversations
      JOIN message ON message.rowid = latest
      JOIN thread ON thread.id = message.thread_id
      LEFT JOIN compose_draft AS draft ON draft.rowid = (
        SELECT rowid FROM compose_draft
         WHERE thread_id = thread.id AND ${LIVE_COMPOSE_DRAFT}
         ORDER BY updated_at DESC, rowid DESC
         LIMIT 1
      )
     ORDER BY ${orderOf(query)}`
}

function orderOf(query: MailboxQuery): string {
  return `${SORTS[sortOf(query)]}, message.received_at DESC, message.thread_id`
}

function sortOf({ sort }: MailboxQuery): MailSort {
  return sort && Object.hasOwn(SORTS, sort) ? sort : 'date_desc'
}

/** Whether a page is found by going through the messages from one end of the list. */
export function isByDate(query: MailboxQuery, found: Found): boolean {
  return found !== 'few' && ['date_desc', 'date_asc'].includes(sortOf(query))
}

export function conversationCountSql(query: MailboxQuery, found: Found): string {
  return `SELECT count(*) FROM (${matchingThreads(query, found)})`
}

/** All that match, the newest mail first. */
export function threadIdsSql(query: MailboxQuery, found: Found): string {
  return `${matchingThreads(query, found)} ORDER BY max(message.received_at) DESC, message.thread_id`
}

function matchingThreads(query: MailboxQuery, found: Found): string {
  return `
    SELECT message.thread_id
      FROM message INDEXED BY speed_message_list
     WHERE ${matches(query, found, 'message')} AND ${isInQueue(query, 'message')}
     GROUP BY message.thread_id
    HAVING ${isShown('message')}`
}

/** The values of all these queries. */
export function queryValues(accountId: string, { locationId, route, offset = 0, limit }: MailboxQuery) {
  return {
    accountId,
    locationId,
    routeName: parseMailRoute(route)?.name ?? '',
    offset: Math.max(0, Math.trunc(offset)),
    limit: Math.min(Math.max(1, Math.trunc(limit ?? MOST_ROWS)), MOST_ROWS),
  }
}

/** Looks at all threads, and so at no more of each than the one narrow index holds. */
function threadsInOrder(query: MailboxQuery, found: Found): string {
  return `
    SELECT thread_id
      FROM (
        SELECT message.thread_id, ${LATEST}, ${UNREAD} AS unread, ${HAS_ATTACHMENTS} AS hasAttachments
          FROM message INDEXED BY speed_message_list
         WHERE ${matches(query, found, 'message')} AND ${isInQueue(query, 'message')}
         GROUP BY message.thread_id
        HAVING ${isShown('message')}
         ORDER BY ${orderOf(query)}
         LIMIT @limit OFFSET @offset
      )`
}

/** Goes through the messages in their order, and stops at the end of the page. */
function threadsByDate(query: MailboxQuery, found: Found, fromEnd: boolean): string {
  const oldestFirst = (sortOf(query) === 'date_asc') !== fromEnd
  return `
    SELECT latest.thread_id
      FROM message AS latest INDEXED BY speed_message_dates
     WHERE ${matches(query, found, 'latest')} AND ${isInQueue(query, 'latest')} AND ${isShown('latest')}
       AND NOT EXISTS (
         SELECT 1 FROM message AS later INDEXED BY speed_message_list
          WHERE later.thread_id = latest.thread_id
            AND (later.received_at, later.rowid) > (latest.received_at, latest.rowid)
            AND ${matches(query, found, 'later')}
       )
     ORDER BY latest.received_at ${oldestFirst ? 'ASC' : 'DESC'}, latest.thread_id ${fromEnd ? 'DESC' : 'ASC'}
     LIMIT @limit OFFSET @offset`
}

/** What the query says of messages. `message` is the name that the surrounding query gives to one. */
function matches({ locationId, read, attachments }: MailboxQuery, found: Found, message: string): string {
  const conditions = [`${message}.account_id = @accountId AND ${message}.deleted_at IS NULL`]
  if (locationId === '@archive') conditions.push(`NOT ${liesIn(message, `IN (${IN_USE})`)}`)
  else if (locationId && locationId !== '@all') conditions.push(liesIn(message, '= @locationId'))
  if (found) conditions.push(`${message}.rowid IN (SELECT message FROM found)`)
  if (found === 'few') conditions.push(`${message}.thread_id IN (${THREADS_FOUND})`) // spares the look at all others
  if (read === 'read') conditions.push(`${message}.is_read = 1 AND ${message}.thread_id NOT IN (${MARKED_UNREAD})`)
  if (read === 'unread') conditions.push(`(${message}.is_read = 0 OR ${message}.thread_id IN (${MARKED_UNREAD}))`)
  if (attachments === 'with') conditions.push(`${message}.has_attachments = 1`)
  if (attachments === 'without') conditions.push(`${message}.has_attachments = 0`)
  return conditions.join(' AND ')
}

/** What the query says of threads, which is asked of one message for each. */
function isInQueue({ tracked, route }: MailboxQuery, message: string): string {
  const conditions = ['true']
  if (tracked === 'tracked') conditions.push('tracked = 1')
  if (tracked === 'untracked') conditions.push('tracked = 0')
  const [, label] = /^(branch|vendor):/.exec(route ?? '') ?? []
  if (label) conditions.push(`lower(${label}) = lower(@routeName)`)
  if (conditions.length === 1) return 'true'
  return `${message}.thread_id IN (SELECT id FROM thread WHERE ${conditions.join(' AND ')})`
}

function isShown(message: string): string {
  return `${message}.thread_id NOT IN (SELECT id FROM thread WHERE hidden_at IS NOT NULL)`
}

/** The plus keeps the engine from looking up every location for every message: most lie in one. */
function liesIn(message: string, location: string): string {
  return `EXISTS (
    SELECT 1 FROM message_location WHERE message_id = ${message}.id AND +message_location.location_id ${location}
  )`
}
