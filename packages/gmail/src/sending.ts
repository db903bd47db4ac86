import { notSentFrom, probablyLeft } from '@tolvane/core/mail-errors.ts'
import type { NotSentResult, OutgoingMessage, ProviderSendResult } from '@tolvane/core/mail-source.ts'
import { threadIfThere } from './conversations.ts'
import type { GmailClient } from './gmail-client.ts'
import { GmailError } from './gmail-error.ts'
import type { GmailDraft, GmailMessage, GmailThread } from './gmail-records.ts'
import { attemptMessageId, buildRawMessage } from './raw-message.ts'
import { withSenderName } from './send-as.ts'

/** Conversations can be behind. By then they show what has left, so a draft that is gone without a trace was deleted. */
const LISTED_AFTER_MS = 5 * 60_000

/**
 * A draft of ours in the mailbox. Gmail takes it away in the same step in which it sends the mail, so the mail can't go
 * out twice, and a draft that is still there was not sent.
 */
interface RemoteDraft {
  readonly draftId: string
  /** The attempt whose mail it holds. */
  readonly attemptId: string | undefined
  readonly threadId: string
  /** The mail that the user had sent in this conversation before. What comes to it is ours. */
  readonly sentBefore: readonly string[]
  /** When a new try first found it gone, and no mail in its place. */
  readonly missedAt?: string
}

/** Makes a draft and sends it by its id. With the draft of an earlier try, that one is sent as the mail is now. */
export async function send(
  client: GmailClient,
  message: OutgoingMessage,
  keepDraft: (remoteDraft: string | null) => void = () => {},
): Promise<ProviderSendResult> {
  const earlier: RemoteDraft | null = message.remoteDraft === undefined ? null : JSON.parse(message.remoteDraft)
  const draft = await prepared(client, message, earlier).catch((error: unknown) => {
    throw notSentFrom(error, error instanceof GmailError ? error.status : undefined)
  })
  if (draft === 'missing') {
    const isSameMail = earlier?.attemptId === message.attemptId
    const missed = { ...earlier, missedAt: earlier?.missedAt ?? new Date().toISOString() }
    keepDraft(isSameMail ? JSON.stringify(missed) : null)
    throw probablyLeft('Gmail', isSameMail)
  }
  if ('status' in draft) return draft
  keepDraft(JSON.stringify(draft))
  try {
    const sent = await client.postSend<GmailMessage>('/drafts/send', { id: draft.draftId })
    if (!sent) throw new Error('Gmail did not answer with the sent message.')
    return { status: 'sent', remoteMessageId: sent.id, isFiled: true }
  } catch (error) {
    if (!isGone(error)) throw error
    // Somebody else has sent the draft or deleted it, and to make a new one could be to send the mail twice.
    const sent = await sentFrom(client, draft)
    if (sent) return sent
    throw probablyLeft('Gmail', true)
  }
}

/** A draft that is gone was sent, if the user did not delete it: then its conversation has no new mail of theirs. */
export async function findSentAttempt(
  client: GmailClient,
  attemptId: string,
  remoteDraft: string | undefined,
): Promise<ProviderSendResult | NotSentResult | null> {
  if (remoteDraft === undefined) return findByMessageId(client, attemptId)
  const draft: RemoteDraft = JSON.parse(remoteDraft)
  const isThere = await client.getIfThere<GmailDraft>(draftPath(draft), { format: 'minimal' })
  if (isThere) return { status: 'not sent' }
  // The draft of another mail, as it was before a change, tells of that one alone.
  return draft.attemptId === attemptId ? sentFrom(client, draft) : null
}

/** The draft to send, or what became of the earlier try if its draft is gone. */
async function prepared(
  client: GmailClient,
  message: OutgoingMessage,
  earlier: RemoteDraft | null,
): Promise<RemoteDraft | ProviderSendResult | 'missing'> {
  const mail = await buildRawMessage({ ...message, from: message.from && (await withSenderName(client, message.from)) })
  // Read before the draft is written, which at this moment could still be on its way out.
  const conversation = message.threadId === undefined ? undefined : await threadIfThere(client, message.threadId)
  let draft = earlier && (await rewritten(client, earlier, mail))
  if (earlier && !draft) {
    const fate = await fateOf(client, earlier)
    if (fate !== 'deleted') return fate
  }
  const body = { message: { threadId: conversation?.id } }
  draft ??= (await client.upload<GmailDraft>('POST', '/drafts', body, mail)) ?? null
  if (!draft?.message?.threadId) throw new Error('Gmail did not answer with the draft.')
  return {
    draftId: draft.id,
    attemptId: message.attemptId,
    threadId: draft.message.threadId,
    sentBefore: sentIn(conversation),
  }
}

/** What became of a try whose draft is gone: it has left, the user has deleted it, or nobody can tell yet. */
async function fateOf(client: GmailClient, earlier: RemoteDraft): Promise<ProviderSendResult | 'deleted' | 'missing'> {
  const sent = await sentFrom(client, earlier)
  if (sent) return { ...sent, earlierAttemptId: earlier.attemptId }
  const missedMs = earlier.missedAt === undefined ? 0 : Date.now() - Date.parse(earlier.missedAt)
  return missedMs < LISTED_AFTER_MS ? 'missing' : 'deleted'
}

/** Null when the draft is gone. */
async function rewritten(client: GmailClient, draft: RemoteDraft, mail: Blob): Promise<GmailDraft | null> {
  const body = { message: { threadId: draft.threadId } }
  try {
    return (await client.upload<GmailDraft>('PUT', draftPath(draft), body, mail)) ?? null
  } catch (error) {
    if (isGone(error)) return null
    throw error
  }
}

async function sentFrom(
  client: GmailClient,
  { threadId, sentBefore }: RemoteDraft,
): Promise<ProviderSendResult | null> {
  const sent = sentIn(await threadIfThere(client, threadId))
  const id = sent.findLast((each) => !sentBefore.includes(each))
  return id === undefined ? null : { status: 'sent', remoteMessageId: id, isFiled: true }
}

/** What the user has sent in the conversation, the oldest first. */
function sentIn(conversation: GmailThread | undefined): string[] {
  return (conversation?.messages ?? []).filter(({ labelIds }) => labelIds?.includes('SENT')).map(({ id }) => id)
}

/** For an attempt without a draft. Gmail may have given the mail another Message-ID, so not to find it says nothing. */
async function findByMessageId(client: GmailClient, attemptId: string): Promise<ProviderSendResult | null> {
  const q = `in:sent rfc822msgid:${attemptMessageId(attemptId)}`
  const found = await client.get<{ messages?: GmailMessage[] }>('/messages', { q, maxResults: 2 })
  const sent = found?.messages?.[0]
  return sent ? { status: 'sent', remoteMessageId: sent.id, isFiled: true } : null
}

const isGone = (error: unknown) => error instanceof GmailError && error.status === 404

const draftPath = ({ draftId }: RemoteDraft) => `/drafts/${encodeURIComponent(draftId)}`
