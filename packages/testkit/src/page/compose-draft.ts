import type { ComposeDraftView } from '@tolvane/app/shared/views/compose.ts'

/** A draft of the composer: a reply to Ana without a word in it, but for what is given. */
export function composeDraft(more: Partial<ComposeDraftView> = {}): ComposeDraftView {
  return {
    id: crypto.randomUUID(),
    accountId: 'a1',
    threadId: 't1',
    sourceMessageId: 'm1',
    mode: 'reply',
    origin: 'human',
    revised: false,
    to: [{ name: 'Ana Keller', address: 'ana@kestrel.example' }],
    cc: [],
    bcc: [],
    subject: 'Re: Racks',
    bodyText: '',
    includeOriginalAttachments: false,
    state: 'editing',
    revision: 1,
    sendNotBefore: null,
    lastError: null,
    sentAt: null,
    attachments: [],
    updatedAt: '2026-03-02T08:30:00.000Z',
    ...more,
  }
}
