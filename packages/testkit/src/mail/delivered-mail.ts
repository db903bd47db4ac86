import { attachmentContext } from '@tolvane/attachments/attachment-context.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { GraphClient } from '@tolvane/graph/graph-client.ts'
import { GraphMailSource } from '@tolvane/graph/graph-mail-source.ts'
import { FakeGraph } from '../graph/fake-graph.ts'
import type { FakeMail } from './fake-mail.ts'

/** These mails as the sync gets them, since they come the way that all mail comes. The newest first. */
export async function deliveredMail(mails: readonly FakeMail[]): Promise<MessageInput[]> {
  const graph = await FakeGraph.start()
  try {
    for (const mail of mails) graph.mailbox.add(mail)
    const client = new GraphClient({ token: async () => graph.identity.accessToken(), fetch: graph.fetch })
    const source = new GraphMailSource(client, { attachmentContext })
    const { address } = graph.mailbox
    const context = { accountId: 'account-1', mailbox: address, myAddresses: new Set([address]) }
    const delivered: MessageInput[] = []
    let cursor: string | undefined
    do {
      const page = await source.browsePage({ pageSize: mails.length, cursor }, context)
      delivered.push(...page.messages)
      cursor = page.nextCursor
    } while (cursor)
    return delivered
  } finally {
    await graph.close()
  }
}
