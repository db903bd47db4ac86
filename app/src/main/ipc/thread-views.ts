import type { QueueRow } from '@tolvane/core/repos/agents/triage.ts'
import type { MailListRow, MessageAttachmentRow, ThreadMessageRow } from '@tolvane/core/repos/mail/mail.ts'
import { richMessageBodyFromJson } from '@tolvane/core/text/rich-message-stored.ts'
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

export function toThreadMessage(
  row: ThreadMessageRow,
  attachments: readonly MessageAttachmentRow[],
): ThreadMessageView {
  return {
    id: row.id,
    fromName: row.from_name,
    fromAddress: row.from_address,
    subject: row.subject,
    bodyText: row.body_text,
    bodyRich: richMessageBodyFromJson(row.body_rich_json),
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
