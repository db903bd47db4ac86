import { notSentFrom } from '@tolvane/core/mail-errors.ts'
import type { MailAddress, OutgoingAttachment, OutgoingMessage, ProviderSendResult } from '@tolvane/core/mail-source.ts'
import { sentContentType } from '@tolvane/core/mail-source.ts'
import { bodyStartTagEnd } from '@tolvane/core/text/html-body.ts'
import { escapeHtml } from '@tolvane/core/text/outgoing-html.ts'
import type { GraphClient } from './graph-client.ts'
import { GraphError } from './graph-error.ts'
import type { GraphAttachment, GraphBody, GraphMessage, GraphPage, GraphRecipient } from './graph-records.ts'
import { folderPath, messagePath, odataString, wholeList } from './graph-requests.ts'

/** Sent mail is found again by it, also years later: the GUID never changes. A header of ours would be gone from it. */
const ATTEMPT_PROPERTY_ID = 'String {aedb51bc-07e9-42f7-ac22-63cf4dd3714a} Name TolvaneMailAttemptId'

/** Outlook takes a little more in a single request. */
const UPLOAD_FROM_BYTES = 3_000_000
const CHUNK_BYTES = 10 * 320 * 1024

/**
 * Writes a draft into the mailbox and then sends it. Until that last request nothing can have left; after it nobody
 * knows, so it is made once.
 */
export async function send(client: GraphClient, message: OutgoingMessage): Promise<ProviderSendResult> {
  const draftId = await transportDraft(client, message).catch((error: unknown) => {
    throw notSentFrom(error, error instanceof GraphError ? error.status : undefined)
  })
  await client.postSend(`${messagePath(draftId)}/send`, {})
  return { status: 'sent', remoteMessageId: draftId }
}

async function transportDraft(client: GraphClient, message: OutgoingMessage): Promise<string> {
  const id = message.replyToMessageId
    ? await answerDraft(client, message, message.replyToMessageId)
    : await newDraft(client, message)
  for (const attachment of message.attachments ?? []) await attach(client, id, attachment)
  return id
}

async function newDraft(client: GraphClient, message: OutgoingMessage): Promise<string> {
  const body = message.body ? html(message.body.html) : plainText(message)
  return madeDraft(await client.postOnce<GraphMessage>('/me/messages', { ...fieldsOf(message), body })).id
}

/** Outlook makes the draft, with its own header and quote. Our words go above them. */
async function answerDraft(client: GraphClient, message: OutgoingMessage, originalId: string): Promise<string> {
  const action = replyAction(message)
  const draft = madeDraft(await client.postOnce<GraphMessage>(`${messagePath(originalId)}/${action}`, {}))
  if (action === 'createForward') await dropForwardedFiles(client, draft.id)
  await client.patchOnce(messagePath(draft.id), { ...fieldsOf(message), body: answerBody(message, draft.body) })
  return draft.id
}

function madeDraft(draft: GraphMessage | undefined): GraphMessage {
  if (!draft) throw new Error('Outlook did not answer with the new draft.')
  return draft
}

function replyAction({ mode, body }: OutgoingMessage): string {
  if (mode === 'forward') return 'createForward'
  return mode === 'reply_all' && body ? 'createReplyAll' : 'createReply'
}

/** The message itself says which files go along. What the text shows stays with the text. */
async function dropForwardedFiles(client: GraphClient, draftId: string): Promise<void> {
  const path = `${messagePath(draftId)}/attachments`
  for (const { id, isInline } of await wholeList<GraphAttachment>(client, `${path}?$select=id,isInline`)) {
    if (!isInline) await client.deleteOnce(`${path}/${encodeURIComponent(id)}`)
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
  const isAttempt = `ep/id eq ${odataString(ATTEMPT_PROPERTY_ID)} and ep/value eq ${odataString(attemptId)}`
  const query = new URLSearchParams({ $filter: `singleValueExtendedProperties/Any(ep: ${isAttempt})`, $select: 'id' })
  try {
    const found = await client.get<GraphPage<GraphMessage>>(`${folderPath('sentitems')}/messages?${query}`)
    const sent = found?.value?.[0]
    return sent ? { status: 'sent', remoteMessageId: sent.id, isFiled: true } : null
  } catch (error) {
    if (!(error instanceof GraphError) || error.status !== 400) throw error
    throw new Error('Outlook would not search Sent Items for this send. Check Sent Items yourself before retrying.', {
      cause: error,
    })
  }
}
