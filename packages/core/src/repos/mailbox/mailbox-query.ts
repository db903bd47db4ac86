import type { ComposeMode } from '../../mail-source.ts'
import type { ThreadStatus } from '../agents/classification.ts'
import type { ComposeState } from '../compose/compose-draft.ts'
import { LIVE_COMPOSE_DRAFT } from '../compose/compose-draft.ts'
import { parseMailRoute } from '../mail/mail-route.ts'
import { ALL_THREADS } from './thread-ranges.ts'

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

/** Few threads bear one of these marks, and each has an index of those that do. */
const HIDDEN = marked('hidden', 'hidden_at IS NOT NULL')
const MARKED_UNREAD = marked('marked_unread', 'marked_unread_at IS NOT NULL')
const UNTRACKED = marked('untracked', 'tracked = 0')

function marked(index: string, condition: string): string {
  return `SELECT id FROM thread INDEXED BY speed_thread_${index} WHERE ${condition} AND id > @after AND id <= @until`
}

/** The threads to which a list is narrowed down, so that they are looked up one by one. */
const FEW = {
  found: 'SELECT thread_id FROM found CROSS JOIN message ON message.rowid = found.message',
  'in the place': `
    SELECT thread_id FROM message_location AS held CROSS JOIN message ON message.id = held.message_id
     WHERE held.location_id = @locationId`,
  untracked: UNTRACKED,
  named: 'SELECT value FROM json_each(@threadIds)',
} as const

/** Mail in one of these is not archived. Mail that lies nowhere is. */
const IN_USE = `
  SELECT id FROM mail_location
   WHERE lower(system_role) IN ('inbox', 'sentitems', 'drafts', 'junkemail', 'deleteditems')`

/** How the threads of a list are found. */
export interface Reach {
  /** Only the messages in the table `found` match. See `FoundMessages`. */
  readonly isSearch: boolean
  /** Null: any thread can match. */
  readonly few: keyof typeof FEW | null
}

/** The row that has the maximum, as is all of `message` beside it. Among equal times it is the one stored last. */
const LATEST = 'message.rowid AS latest, max(message.received_at || (1000000000000 + message.rowid))'

const UNREAD = `(count(*) FILTER (WHERE message.is_read = 0) > 0 OR message.thread_id IN (${MARKED_UNREAD}))`

const HAS_ATTACHMENTS = '(count(*) FILTER (WHERE message.has_attachments = 1) > 0)'

/**
 * One page of conversations. The threads on it are found by as little of each as their order needs, and only they get the
 * rest of what is shown. By date they are found without looking at the others.
 */
export function conversationsSql(query: MailboxQuery, reach: Reach, fromEnd = false): string {
  const page = isByDate(query, reach) ? threadsByDate(query, reach, fromEnd) : threadsInOrder(query, reach)
  return `
    WITH conversations AS (
      SELECT ${LATEST}, count(*) AS messageCount, ${UNREAD} AS unread, ${HAS_ATTACHMENTS} AS hasAttachments
        FROM message INDEXED BY speed_message_list
       WHERE ${matches(query, reach, 'message')} AND message.thread_id IN (${page})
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
export function isByDate(query: MailboxQuery, reach: Reach): boolean {
  return reach.few === null && ['date_desc', 'date_asc'].includes(sortOf(query))
}

/** Whether all mail has to be gone through for the following. Others needn't wait for that: it can be done range by range. */
export function isOfAllMail({ route }: MailboxQuery, reach: Reach): boolean {
  return reach.few === null && labelOf(route) === null
}

export function conversationCountSql(query: MailboxQuery, reach: Reach): string {
  return `SELECT count(*) FROM (${matchingThreads(query, reach)})`
}

/** All that match, the newest mail first. */
export function threadIdsSql(query: MailboxQuery, reach: Reach): string {
  return `${matchingThreads(query, reach)} ORDER BY max(message.received_at) DESC, message.thread_id`
}

function matchingThreads(query: MailboxQuery, reach: Reach): string {
  return `SELECT message.thread_id ${threadsOf(query, reach)}`
}

export type QueryValues = ReturnType<typeof queryValues>

/** The values of all these queries. */
export function queryValues(accountId: string, { locationId, route, offset = 0, limit }: MailboxQuery) {
  return {
    ...ALL_THREADS,
    accountId,
    locationId,
    routeName: parseMailRoute(route)?.name ?? '',
    offset: Math.max(0, Math.trunc(offset)),
    limit: Math.min(Math.max(1, Math.trunc(limit ?? MOST_ROWS)), MOST_ROWS),
  }
}

/** Looks at all threads, and so at no more of each than the one narrow index holds. */
export function threadsInOrder(query: MailboxQuery, reach: Reach): string {
  return `
    SELECT thread_id
      FROM (
        SELECT message.thread_id, ${LATEST}, ${UNREAD} AS unread, ${HAS_ATTACHMENTS} AS hasAttachments
        ${threadsOf(query, reach)}
         ORDER BY ${orderOf(query)}
         LIMIT @limit OFFSET @offset
      )`
}

function threadsOf(query: MailboxQuery, reach: Reach): string {
  return `
      FROM message INDEXED BY speed_message_list
     WHERE message.thread_id > @after AND message.thread_id <= @until
       AND ${matches(query, reach, 'message')} AND ${isPicked(query, reach, 'message')}
     GROUP BY message.thread_id
    HAVING ${isShown(query, 'message')}`
}

/** Goes through the messages in their order, and stops at the end of the page. */
function threadsByDate(query: MailboxQuery, reach: Reach, fromEnd: boolean): string {
  const oldestFirst = (sortOf(query) === 'date_asc') !== fromEnd
  return `
    SELECT latest.thread_id
      FROM message AS latest INDEXED BY speed_message_dates
     WHERE ${matches(query, reach, 'latest')} AND ${isPicked(query, reach, 'latest')} AND ${isShown(query, 'latest')}
       AND NOT EXISTS (
         SELECT 1 FROM message AS later INDEXED BY speed_message_list
          WHERE later.thread_id = latest.thread_id
            AND (later.received_at, later.rowid) > (latest.received_at, latest.rowid)
            AND ${matches(query, reach, 'later')}
       )
     ORDER BY latest.received_at ${oldestFirst ? 'ASC' : 'DESC'}, latest.thread_id ${fromEnd ? 'DESC' : 'ASC'}
     LIMIT @limit OFFSET @offset`
}

/** What the query says of messages. `message` is the name that the surrounding query gives to one. */
function matches({ locationId, read, attachments }: MailboxQuery, { isSearch }: Reach, message: string): string {
  const conditions = [`${message}.account_id = @accountId AND ${message}.deleted_at IS NULL`]
  if (locationId === '@archive') conditions.push(`NOT ${liesIn(message, `IN (${IN_USE})`)}`)
  else if (locationId && locationId !== '@all') conditions.push(liesIn(message, '= @locationId'))
  if (isSearch) conditions.push(`${message}.rowid IN (SELECT message FROM found)`)
  if (read === 'read') conditions.push(`${message}.is_read = 1 AND ${message}.thread_id NOT IN (${MARKED_UNREAD})`)
  if (read === 'unread') conditions.push(`(${message}.is_read = 0 OR ${message}.thread_id IN (${MARKED_UNREAD}))`)
  if (attachments === 'with') conditions.push(`${message}.has_attachments = 1`)
  if (attachments === 'without') conditions.push(`${message}.has_attachments = 0`)
  return conditions.join(' AND ')
}

/** Threads that the query picks out. The engine then looks at no others. */
function isPicked({ tracked, route }: MailboxQuery, { few }: Reach, message: string): string {
  const lists: string[] = few ? [FEW[few]] : []
  if (tracked === 'untracked') lists.push(UNTRACKED)
  const label = labelOf(route)
  if (label) {
    lists.push(`
      SELECT id FROM thread INDEXED BY speed_thread_${label}
       WHERE ${label} IS NOT NULL AND hidden_at IS NULL AND lower(${label}) = lower(@routeName)`)
  }
  return lists.map((list) => `${message}.thread_id IN (${list})`).join(' AND ') || 'true'
}

function labelOf(route = ''): string | null {
  return /^(branch|vendor):/.exec(route)?.[1] ?? null
}

/** Few threads are not. */
function isShown({ tracked }: MailboxQuery, message: string): string {
  const lists = tracked === 'tracked' ? [HIDDEN, UNTRACKED] : [HIDDEN]
  return lists.map((list) => `${message}.thread_id NOT IN (${list})`).join(' AND ')
}

/** The plus keeps the engine from looking up every location for every message: most lie in one. */
function liesIn(message: string, location: string): string {
  return `EXISTS (
    SELECT 1 FROM message_location WHERE message_id = ${message}.id AND +message_location.location_id ${location}
  )`
}
