import { notSentFrom } from '@tolvane/core/mail-errors.ts'
import type { OutgoingMessage, ProviderSendResult } from '@tolvane/core/mail-source.ts'
import type { GmailClient } from './gmail-client.ts'
import type { GmailMessage } from './gmail-records.ts'
import { attemptMessageId, buildRawMessage, encodeRaw } from './raw-message.ts'

/** Hands the whole mail over in one request. After it nobody knows what happened, so it is made once. */
export async function send(client: GmailClient, message: OutgoingMessage): Promise<ProviderSendResult> {
  const request = await sendRequest(message).catch((error: unknown) => {
    throw notSentFrom(error)
  })
  const sent = await client.postSend<GmailMessage>('/messages/send', request)
  if (!sent) throw new Error('Gmail did not answer with the sent message.')
  return { status: 'sent', remoteMessageId: sent.id }
}

/** The request's JSON. It is put together here, because a mail with large files takes long to go through JSON's own. */
async function sendRequest(message: OutgoingMessage): Promise<Blob> {
  const raw = await encodeRaw(await buildRawMessage(message))
  const opening = JSON.stringify({ threadId: message.threadId, raw: '' }).slice(0, -'"}'.length)
  return new Blob([opening, ...raw, '"}'])
}

/** Looks in Sent for the mail of one attempt to send. */
export async function findSentAttempt(client: GmailClient, attemptId: string): Promise<ProviderSendResult | null> {
  const q = `in:sent rfc822msgid:${attemptMessageId(attemptId)}`
  const found = await client.get<{ messages?: GmailMessage[] }>('/messages', { q, maxResults: 2 })
  const sent = found?.messages?.[0]
  return sent ? { status: 'sent', remoteMessageId: sent.id } : null
}
