import type { Db } from '@tolvane/core/db/store.ts'
import { IN_DRAFTS } from '@tolvane/core/repos/mail/mail.ts'

/** The stored message that a draft answers or forwards. */
export interface ComposeSourceRow {
  readonly id: string
  readonly thread_id: string
  readonly from_name: string | null
  readonly from_address: string | null
  readonly reply_to_json: string
  readonly to_json: string
  readonly cc_json: string
  readonly subject: string | null
  readonly body_text: string | null
  readonly body_rich_json: string | null
  readonly received_at: string
  readonly is_from_me: number
}

const COLUMNS = `
  id, thread_id, from_name, from_address, reply_to_json, to_json, cc_json, subject, body_text, body_rich_json,
  received_at, is_from_me`

/**
 * The one answer to what a draft answers or forwards: take everything from this row, its id included. Without a named
 * message it is the thread's newest. A named message that has left the mailbox has no substitute, but a draft has, since lists
 * name a conversation by its newest message: the mail that was there with it.
 */
export function composeSource(
  db: Db,
  threadId: string | null | undefined,
  namedMessageId?: string | null,
): ComposeSourceRow | null {
  if (!threadId) return null
  if (!namedMessageId) return newestMail(db, threadId)
  const find = db.prepare<[string, string], ComposeSourceRow & { in_drafts: number; is_deleted: number }>(`
    SELECT ${COLUMNS}, ${IN_DRAFTS} AS in_drafts, deleted_at IS NOT NULL AS is_deleted
      FROM message
     WHERE id = ? AND thread_id = ?
  `)
  const named = find.get(namedMessageId, threadId)
  if (named?.in_drafts) return newestMail(db, threadId, named.received_at)
  return named && !named.is_deleted ? named : null
}

/**
 * The message that an agent had read when it wrote a draft at that time. Pin it: a later mail on the thread is not what
 * the draft answers.
 */
export function sourceAt(db: Db, threadId: string, writtenAt: string): string | null {
  return newestMail(db, threadId, writtenAt)?.id ?? null
}

/**
 * The mail whose files somebody means who passes on an answer of their own that has none: the newest before it that is from
 * somebody else, or has some. One that has left the mailbox has no substitute.
 */
export function answeredMail(
  db: Db,
  { id, thread_id, received_at }: ComposeSourceRow,
): (ComposeSourceRow & { readonly is_deleted: number }) | null {
  const answered = db.prepare<unknown[], ComposeSourceRow & { is_deleted: number }>(`
    SELECT ${COLUMNS}, deleted_at IS NOT NULL AS is_deleted
      FROM message
     WHERE thread_id = ? AND id <> ? AND NOT ${IN_DRAFTS} AND julianday(received_at) <= julianday(?)
       AND (is_from_me = 0 OR EXISTS (SELECT 1 FROM message_attachment WHERE message_id = message.id AND is_inline = 0))
     ORDER BY received_at DESC, is_deleted, rowid DESC
     LIMIT 1
  `)
  return answered.get(thread_id, id, received_at) ?? null
}

function newestMail(db: Db, threadId: string, until = '9999-12-31'): ComposeSourceRow | null {
  // Compared as times, since not every provider counts milliseconds. As texts, "00Z" comes after "00.500Z".
  const newest = db.prepare<[string, string], ComposeSourceRow>(`
    SELECT ${COLUMNS} FROM message
     WHERE thread_id = ? AND deleted_at IS NULL AND NOT ${IN_DRAFTS} AND julianday(received_at) <= julianday(?)
     ORDER BY received_at DESC, rowid DESC
     LIMIT 1
  `)
  return newest.get(threadId, until) ?? null
}
