import { notSentFrom, probablyLeft } from '@tolvane/core/mail-errors.ts'
import type { MailAddress, OutgoingAttachment, OutgoingMessage, ProviderSendResult } from '@tolvane/core/mail-source.ts'
import { sentContentType } from '@tolvane/core/mail-source.ts'
import { bodyStartTagEnd } from '@tolvane/core/text/html-body.ts'
import { escapeHtml } from '@tolvane/core/text/text-to-html.ts'
import type { GraphClient } from './graph-client.ts'
import { GraphError } from './graph-error.ts'
import type {
  GraphAttachment,
  GraphBody,
  GraphFolder,
  GraphMessage,
  GraphPage,
  GraphRecipient,
} from './graph-records.ts'
import { folderPath, ifThere, messagePath, odataString, wholeList } from './graph-requests.ts'
import { isLink } from './message-files.ts'

/** Sent mail is found again by it, also years later: the GUID never changes. A header of ours would be gone from it. */
const ATTEMPT_PROPERTY_ID = 'String {aedb51bc-07e9-42f7-ac22-63cf4dd3714a} Name TolvaneMailAttemptId'

/** Outlook takes a little more in a single request. */
const UPLOAD_FROM_BYTES = 3_000_000
const CHUNK_BYTES = 10 * 320 * 1024

/** By then the copy of a mail that has left is under Sent Items. */
const FILED_AFTER_MS = 60 * 60 * 1000

/** A draft of ours in the mailbox. */
interface RemoteDraft {
  readonly draftId: string
  /** The attempt whose mail it holds. */
  readonly attemptId: string
  /** When it was last sent. */
  readonly triedAt: string
}

/**
 * Writes a draft into the mailbox and then sends it. Until that last request nothing can have left; after it nobody knows,
 * so it is made once. A new try first looks what became of the draft before it. One that still waits is sent itself, or makes
 * room where the mail has been changed.
 */
export async function send(
  client: GraphClient,
  message: OutgoingMessage,
  keepDraft: (remoteDraft: string | null) => void = () => {},
): Promise<ProviderSendResult> {
  const { attemptId = '', remoteDraft } = message
  const earlier: RemoteDraft | null = remoteDraft === undefined ? null : JSON.parse(remoteDraft)
  const isSameMail = earlier?.attemptId === attemptId
  const fate = earlier ? await beforeDelivery(fateOf(client, earlier)) : undefined
  if (typeof fate === 'object') return fate
  if (fate === 'missing') {
    if (!isSameMail) keepDraft(null)
    throw probablyLeft('Outlook', isSameMail)
  }

  const waiting = fate === 'waiting' ? earlier : null
  const resent = isSameMail ? waiting : null
  const draftId = resent?.draftId ?? (await beforeDelivery(transportDraft(client, message)))
  keepDraft(JSON.stringify({ draftId, attemptId, triedAt: new Date().toISOString() } satisfies RemoteDraft))
  if (waiting && !resent) await deleteDraft(client, waiting.draftId)
  try {
    await client.postSend(`${messagePath(draftId)}/send`, {})
  } catch (error) {
    // Not after a lost answer, now or before: the sent mail may have the draft's id.
    if (!resent && isRefused(error)) {
      await deleteDraft(client, draftId)
      keepDraft(null)
    }
    throw error
  }
  return { status: 'sent', remoteMessageId: draftId }
}

/** What became of an earlier try: it has left, its draft still waits or was thrown away, or nobody can tell yet. */
async function fateOf(
  client: GraphClient,
  { draftId, attemptId, triedAt }: RemoteDraft,
): Promise<ProviderSendResult | 'waiting' | 'discarded' | 'missing'> {
  const sent = await sentCopy(client, attemptId).catch((error: unknown) => {
    if (isSearchRefusal(error)) return null // the draft itself may tell
    throw error
  })
  if (sent) return { ...sent, earlierAttemptId: attemptId }
  const draft = await ifThere(client.get<GraphMessage>(`${messagePath(draftId)}?$select=isDraft,parentFolderId`))
  if (draft?.isDraft === false) return { status: 'sent', remoteMessageId: draftId, earlierAttemptId: attemptId }
  const isIn = async (role: string) =>
    draft?.parentFolderId === (await client.get<GraphFolder>(`${folderPath(role)}?$select=id`))?.id
  if (draft && (await isIn('drafts'))) return 'waiting'
  if (draft && (await isIn('deleteditems'))) return 'discarded'
  return Date.now() - Date.parse(triedAt) > FILED_AFTER_MS ? 'discarded' : 'missing'
}

/** Whatever goes wrong here, nothing has left. */
async function beforeDelivery<Result>(step: Promise<Result>): Promise<Result> {
  try {
    return await step
  } catch (error) {
    throw notSentFrom(error, error instanceof GraphError ? error.status : undefined)
  }
}

/** For good, and by Outlook itself. */
function isRefused(error: unknown): boolean {
  return error instanceof GraphError && !error.isTransient && error.status !== 408
}

async function transportDraft(client: GraphClient, message: OutgoingMessage): Promise<string> {
  const { replyToMessageId, attachments = [] } = message
  const draft = await (replyToMessageId ? answerDraft(client, message, replyToMessageId) : newDraft(client, message))
  if (!draft) throw new Error('Outlook did not answer with the new draft.')
  try {
    if (replyToMessageId) await writeAnswer(client, message, draft)
    for (const attachment of attachments) await attach(client, draft.id, attachment)
  } catch (error) {
    await deleteDraft(client, draft.id)
    throw error
  }
  return draft.id
}

/** Every try makes a draft of its own. The user hears why the try failed, not whether this did. */
async function deleteDraft(client: GraphClient, id: string): Promise<void> {
  await client.deleteOnce(messagePath(id)).catch(() => {})
}

function newDraft(client: GraphClient, message: OutgoingMessage): Promise<GraphMessage | undefined> {
  const body = message.body ? html(message.body.html) : plainText(message)
  return client.postOnce('/me/messages', { ...fieldsOf(message), body })
}

/** Outlook makes the draft, with its own header and quote. */
function answerDraft(
  client: GraphClient,
  message: OutgoingMessage,
  originalId: string,
): Promise<GraphMessage | undefined> {
  return client.postOnce(`${messagePath(originalId)}/${replyAction(message)}`, {})
}

/** Our words go above Outlook's. */
async function writeAnswer(client: GraphClient, message: OutgoingMessage, { id, body }: GraphMessage): Promise<void> {
  if (message.mode === 'forward') await dropForwardedFiles(client, id)
  await client.patchOnce(messagePath(id), { ...fieldsOf(message), body: answerBody(message, body) })
}

function replyAction({ mode, body }: OutgoingMessage): string {
  if (mode === 'forward') return 'createForward'
  return mode === 'reply_all' && body ? 'createReplyAll' : 'createReply'
}

/** The message itself says which files go along. What the text shows stays with the text, and so do links. */
async function dropForwardedFiles(client: GraphClient, draftId: string): Promise<void> {
  const path = `${messagePath(draftId)}/attachments`
  for (const file of await wholeList<GraphAttachment>(client, `${path}?$select=id,isInline`)) {
    if (!file.isInline && !isLink(file)) await client.deleteOnce(`${path}/${encodeURIComponent(file.id)}`)
  }
}

function fieldsOf({ subject, to, cc, bcc, attemptId }: OutgoingMessage): object {
  return {
    subject,
    toRecipients: to.map(graphRecipient),
    ccRecipients: (cc ?? []).map(graphRecipient),
    bccRecipients: (bcc ?? []).map(graphRecipient),
    ...(attemptId && { singleValueExtendedProperties: [{ id: ATTEMPT_PROPERTY_ID, value: attemptId }] }),
  }
}

function graphRecipient({ name, address }: MailAddress): GraphRecipient {
  return { emailAddress: { ...(name && { name }), ...(address && { address }) } }
}

function answerBody(message: OutgoingMessage, draftBody: GraphBody | null | undefined): GraphBody {
  if (!message.body) return plainText(message)
  return html(draftBody?.content ? insertAtBodyStart(draftBody, message.body.ownHtml) : message.body.html)
}

const html = (content: string): GraphBody => ({ contentType: 'HTML', content })

const plainText = ({ bodyText }: OutgoingMessage): GraphBody => ({ contentType: 'Text', content: bodyText })

function insertAtBodyStart({ content, contentType }: GraphBody, ownHtml: string): string {
  const quoted =
    contentType?.toLowerCase() === 'text'
      ? `<div style="white-space:pre-wrap">${escapeHtml(content ?? '').replace(/\r\n|\r|\n/g, '<br>')}</div>`
      : (content ?? '')
  const start = bodyStartTagEnd(quoted) ?? 0
  return quoted.slice(0, start) + ownHtml + quoted.slice(start)
}

async function attach(client: GraphClient, draftId: string, attachment: OutgoingAttachment): Promise<void> {
  const { filename, mimeType, content } = attachment
  if (content.byteLength >= UPLOAD_FROM_BYTES) return uploadLargeAttachment(client, draftId, attachment)
  await client.postOnce(`${messagePath(draftId)}/attachments`, {
    '@odata.type': '#microsoft.graph.fileAttachment',
    name: filename,
    contentType: sentContentType(mimeType),
    contentBytes: Buffer.from(content).toString('base64'),
  })
}

async function uploadLargeAttachment(client: GraphClient, draftId: string, file: OutgoingAttachment): Promise<void> {
  const size = file.content.byteLength
  const session = await client.postOnce<{ uploadUrl?: string }>(
    `${messagePath(draftId)}/attachments/createUploadSession`,
    {
      AttachmentItem: {
        attachmentType: 'file',
        name: file.filename,
        size,
        contentType: sentContentType(file.mimeType),
      },
    },
  )
  if (!session?.uploadUrl) throw new Error('Outlook did not create an attachment upload session.')
  for (let first = 0; first < size; first += CHUNK_BYTES) {
    const chunk = file.content.subarray(first, first + CHUNK_BYTES)
    const range = `bytes ${first}-${first + chunk.byteLength - 1}/${size}`
    await client.putUploadChunk(session.uploadUrl, chunk, range)
  }
}

/** Looks in Sent Items for the mail of one attempt to send. It comes there some time after it has left. */
export async function findSentAttempt(client: GraphClient, attemptId: string): Promise<ProviderSendResult | null> {
  try {
    return await sentCopy(client, attemptId)
  } catch (error) {
    if (!isSearchRefusal(error)) throw error
    throw new Error('Outlook would not search Sent Items for this send. Check Sent Items yourself before retrying.', {
      cause: error,
    })
  }
}

async function sentCopy(client: GraphClient, attemptId: string): Promise<ProviderSendResult | null> {
  const isAttempt = `ep/id eq ${odataString(ATTEMPT_PROPERTY_ID)} and ep/value eq ${odataString(attemptId)}`
  const query = new URLSearchParams({ $filter: `singleValueExtendedProperties/Any(ep: ${isAttempt})`, $select: 'id' })
  const found = await client.get<GraphPage<GraphMessage>>(`${folderPath('sentitems')}/messages?${query}`)
  const sent = found?.value?.[0]
  return sent ? { status: 'sent', remoteMessageId: sent.id, isFiled: true } : null
}

const isSearchRefusal = (error: unknown) => error instanceof GraphError && error.status === 400
