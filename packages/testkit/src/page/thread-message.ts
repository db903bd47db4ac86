/*
 * Fills in a whole message for the reader, with the id as the one required choice.
 */
import type { ThreadMessageView } from '@tolvane/app/shared/views/mail.ts'

/** A message of the reader, ordinary but for what is given. */
export function threadMessage(id: string, more: Partial<ThreadMessageView> = {}): ThreadMessageView {
  // The id also goes into the text, so 'm2' reads "The text of m2" and messages can be told apart.
  return {
    id,
    fromName: 'Ana Keller',
    fromAddress: 'ana@kestrel.example',
    subject: 'Racks',
    bodyText: `The text of ${id}`,
    bodyRich: null,
    preview: null,
    receivedAt: '2026-03-02T08:30:00.000Z',
    isFromMe: false,
    isUnread: false,
    hasAttachments: false,
    attachmentText: null,
    webLink: null,
    attachments: [],
    ...more,
  }
}
