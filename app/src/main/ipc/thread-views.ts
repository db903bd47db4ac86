import type { QueueRow } from '@tolvane/core/repos/agents/triage.ts'
import type { MailListRow, MessageAttachmentRow, ThreadMessageRow } from '@tolvane/core/repos/mail/mail.ts'
import { END_IS_MISSING } from '@tolvane/core/text/long-mail.ts'
import { richMessageBodyFromJson } from '@tolvane/core/text/rich-message-stored.ts'
import type { RichMessageBody } from '@tolvane/core/text/rich-message-types.ts'
import { textStart } from '@tolvane/core/text/text-start.ts'
import type { MailListItem, ThreadMessageView } from '#shared/views/mail.ts'
import type { TriageRow } from '#shared/views/triage.ts'

export function toMailListItem(row: MailListRow): MailListItem {
  return {
    id: row.id,
    threadId: row.thread_id,
    fromName: row.from_name ?? undefined,
    fromAddress: row.from_address ?? undefined,
    subject: row.subject ?? undefined,
    preview: row.preview ?? undefined,
    receivedAt: row.received_at,
    isRead: row.is_read === 1,
    tracked: row.tracked === 1,
    threadStatus: row.thread_status,
    hidden: row.hidden === 1,
    markedUnread: row.marked_unread === 1,
    draftKind: row.draft_kind,
    draftState: row.draft_state,
    draftStale: row.draft_stale === 1,
    branch: row.branch,
    vendor: row.vendor,
  }
}

export function toTriageRow({ isFromMe: _, ...row }: QueueRow): TriageRow {
  return {
    ...row,
    subject: row.subject ?? undefined,
    fromName: row.fromName ?? undefined,
    fromAddress: row.fromAddress ?? undefined,
    latestMessageId: row.latestMessageId ?? undefined,
    lastMessageAt: row.lastMessageAt ?? undefined,
    reasoning: row.reasoning ?? undefined,
    held: row.held === 1,
    safety: row.safety === 1,
    deadlineAt: row.deadlineAt ?? undefined,
    actionId: row.actionId ?? undefined,
    undoableActionId: row.undoableActionId ?? undefined,
    verdict: row.verdict ?? undefined,
  }
}

/** In characters, as all of these. A window stands still while it gets an answer, a second for each ten million. */
const MOST_AT_ONCE = 4_000_000

interface SentRow extends ThreadMessageRow {
  /** The rest of the text, all of its look, and what its attachments say are left out. */
  readonly isBeginning?: true
}

/** The newest message is whole, and so are those before it, as far as there is room in one answer. */
export function rowsToSend(rows: readonly ThreadMessageRow[]): SentRow[] {
  let room = MOST_AT_ONCE
  const shortened = rows.toReversed().map((row, index): SentRow => {
    for (const text of [row.body_text, row.body_rich_json, row.attachment_text]) room -= text?.length ?? 0
    if (room > 0 || index === 0) return row
    return {
      ...row,
      body_text: row.body_text && textStart(row.body_text, 5000),
      body_rich_json: null,
      attachment_text: null,
      isBeginning: true,
    }
  })
  return shortened.reverse()
}

export function toThreadMessage(row: SentRow, attachments: readonly MessageAttachmentRow[]): ThreadMessageView {
  const bodyText = shownText(row.body_text)
  return {
    id: row.id,
    fromName: row.from_name,
    fromAddress: row.from_address,
    subject: row.subject,
    bodyText,
    bodyRich: shownBody(row.body_rich_json),
    ...(bodyText?.includes(END_IS_MISSING) && { isCut: true }),
    ...(row.isBeginning && { isBeginning: true }),
    preview: row.preview,
    receivedAt: row.received_at,
    isFromMe: row.is_from_me === 1,
    isUnread: row.is_read === 0,
    hasAttachments: row.has_attachments === 1,
    attachmentText: row.attachment_text,
    webLink: row.web_link,
    attachments: attachments.map((attachment) => ({
      id: attachment.provider_attachment_id,
      filename: attachment.filename,
      mimeType: attachment.mime_type,
      sizeBytes: attachment.size_bytes,
      isInline: attachment.is_inline === 1,
    })),
  }
}

/** What a window can draw of one message without standing still for seconds. */
const MOST_TEXT = 2 * 1024 * 1024
const MOST_MARKUP = 10_000_000

function shownText(text: string | null): string | null {
  return text && text.length > MOST_TEXT ? `${textStart(text, MOST_TEXT)}\n\n${END_IS_MISSING}` : text
}

/** Null for a body of too many parts: its text is shown then. Pictures take no time to draw, however large they are. */
function shownBody(json: string | null): RichMessageBody | null {
  const isLong = json !== null && json.length > MOST_MARKUP
  return isLong && json.replace(/"data:image[^"]*"/g, '').length > MOST_MARKUP ? null : richMessageBodyFromJson(json)
}
