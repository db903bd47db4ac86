import { notSentFrom } from '@tolvane/core/mail-errors.ts'
import type { OutgoingMessage, ProviderSendResult } from '@tolvane/core/mail-source.ts'
import type { GmailClient } from './gmail-client.ts'
import type { GmailMessage } from './gmail-records.ts'
import { attemptMessageId, buildRawMessage, encodeRaw } from './raw-message.ts'

/** Hands the whole mail over in one request. After it nobody knows what happened, so it is made once. */
export async function send(client: GmailClient, message: OutgoingMessage): Promise<ProviderSendResult> {
  const raw = rawMessage(message)
  const sent = await client.postSend<GmailMessage>('/messages/send', { raw, threadId: message.threadId })
  if (!sent) throw new Error('Gmail did not answer with the sent message.')
  return { status: 'sent', remoteMessageId: sent.id }
}

function rawMessage(message: OutgoingMessage): string {
  try {
    return encodeRaw(buildRawMessage(message))
  } catch (error) {
    throw notSentFrom(error)
  }
}

/** Looks in Sent for the mail of one attempt to send. */
export async function findSentAttempt(client: GmailClient, attemptId: string): Promise<ProviderSendResult | null> {
  const q = `in:sent rfc822msgid:${attemptMessageId(attemptId)}`
  const found = await client.get<{ messages?: GmailMessage[] }>('/messages', { q, maxResults: 2 })
  const sent = found?.messages?.[0]
  return sent ? { status: 'sent', remoteMessageId: sent.id } : null
}
