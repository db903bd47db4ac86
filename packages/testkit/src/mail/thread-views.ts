import type { ThreadMessageView } from '@tolvane/app/shared/views/mail.ts'
import { attachmentContext } from '@tolvane/attachments/attachment-context.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { GraphClient } from '@tolvane/graph/graph-client.ts'
import { GraphMailSource } from '@tolvane/graph/graph-mail-source.ts'
import { FakeGraph } from '../graph/fake-graph.ts'
import type { FakeMail } from './fake-mail.ts'

/** The conversations that the reader gets of these mails, which come the way that all mail comes. The newest first. */
export async function threadViews(mails: readonly FakeMail[]): Promise<ThreadMessageView[][]> {
  const graph = await FakeGraph.start()
  try {
    for (const mail of mails) graph.mailbox.add(mail)
    const client = new GraphClient({ token: async () => graph.identity.accessToken(), fetch: graph.fetch })
    const source = new GraphMailSource(client, { attachmentContext })
    const { address } = graph.mailbox
    const context = { accountId: 'account-1', mailbox: address, myAddresses: new Set([address]) }
    const { messages } = await source.browsePage({ pageSize: mails.length }, context)
    const threads = Object.groupBy(messages, ({ threadId }) => threadId)
    return Object.values(threads).map((thread = []) => thread.toReversed().map(messageView))
  } finally {
    await graph.close()
  }
}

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
