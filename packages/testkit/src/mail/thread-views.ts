/*
 * Runs fake mails through deliveredMail, groups the result by thread and maps each message to the
 * shape that a reader is shown.
 */
import type { ThreadMessageView } from '@tolvane/app/shared/views/mail.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { deliveredMail } from './delivered-mail.ts'
import type { FakeMail } from './fake-mail.ts'

/** The conversations that the reader gets of these mails. The newest first. */
export async function threadViews(mails: readonly FakeMail[]): Promise<ThreadMessageView[][]> {
  const threads = Object.groupBy(await deliveredMail(mails), ({ threadId }) => threadId)
  // Reversing puts the newest message first as long as deliveredMail gives each thread from its
  // oldest on. The empty default is there for the type of groupBy, which allows for missing
  // groups.
  return Object.values(threads).map((thread = []) => thread.toReversed().map(messageView))
}

/**
 * Only null and undefined turn into null here: an empty subject stays an empty string.
 */
function messageView(message: MessageInput): ThreadMessageView {
  return {
    id: message.id,
    fromName: message.from?.name ?? null,
    fromAddress: message.from?.address ?? null,
    subject: message.subject ?? null,
    bodyText: message.bodyText ?? null,
    bodyRich: message.bodyRich ?? null,
    preview: message.preview ?? null,
    receivedAt: message.receivedAt,
    isFromMe: message.isFromMe,
    isUnread: !message.isRead,
    hasAttachments: message.hasAttachments,
    attachmentText: message.attachmentText ?? null,
    webLink: message.webLink ?? null,
    attachments: (message.attachments ?? []).map(({ id, filename, mimeType, sizeBytes, isInline }) => ({
      id,
      filename,
      mimeType: mimeType ?? null,
      sizeBytes: sizeBytes ?? null,
      isInline,
    })),
  }
}
