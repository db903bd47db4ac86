/*
 * Fills in a whole mail list row, so that a test names only the fields it is about.
 */
import type { ConversationView } from '@tolvane/app/shared/views/mailbox.ts'

/** A row of the mail list, ordinary but for what is given. */
export function conversation(more: Partial<ConversationView> = {}): ConversationView {
  // Given fields come last and win. Rows without their own threadId all share t1.
  return {
    threadId: 't1',
    latestMessageId: 'm1',
    senderName: 'Ana Keller',
    senderAddress: 'ana@example.org',
    subject: 'Racks for hall 2',
    preview: 'They could start on the 23rd.',
    receivedAt: '2026-02-14T12:00:00.000Z',
    messageCount: 1,
    unread: false,
    hasAttachments: false,
    tracked: false,
    status: 'active',
    branch: null,
    vendor: null,
    markedUnread: false,
    draftMode: null,
    draftState: null,
    ...more,
  }
}
