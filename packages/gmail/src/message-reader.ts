import { setImmediate } from 'node:timers/promises'
import { mapBounded } from '@tolvane/core/bounded.ts'
import { FileRequests, isUnanswered } from '@tolvane/core/file-requests.ts'
import type { MessageAttachment, MessageInput, SyncContext } from '@tolvane/core/mail-source.ts'
import { htmlToText } from '@tolvane/core/text/html-text.ts'
import {
  type InlineImage,
  normaliseContentId,
  type RichMessageBody,
  resolveRichMessageImages,
  richMessageBody,
  richMessageContentIds,
} from '@tolvane/core/text/rich-message.ts'
import { addressesIn } from './address-header.ts'
import { attachmentParts, attachmentText, inlineImageParts } from './gmail-attachments.ts'
import { type GmailClient, messagePath } from './gmail-client.ts'
import { GmailError } from './gmail-error.ts'
import type { GmailMessage, GmailPart, GmailPartBody } from './gmail-records.ts'
import { bodyTextOf, contentOfType, decode, partsOf } from './message-body.ts'

const MAX_IMAGE_BYTES = 2 * 1024 * 1024

/** Turns Gmail's messages into ours, and fetches the images and files that belong to them. */
export class MessageReader {
  readonly #client: GmailClient
  readonly #fileRequests = new FileRequests()

  constructor(client: GmailClient) {
    this.#client = client
  }

  /** Leaves out what lies neither in Inbox nor in Sent, unless the archive is wanted as well. */
  async messageInputs(
    messages: readonly GmailMessage[],
    context: SyncContext,
    { includeArchived = false } = {},
  ): Promise<MessageInput[]> {
    const wanted = messages.filter((message) => includeArchived || folderFor(message))
    return mapBounded(wanted, 3, (message) => this.#messageInput(message, context))
  }

  async #messageInput(message: GmailMessage, context: SyncContext): Promise<MessageInput> {
    await setImmediate() // a page of mail converted in one go would hold up everything else
    const plain = toMessageInput(message, context)
    const root = message.payload ?? {}
    const text = await attachmentText(message, (part) => this.#attachmentData(message.id, part))
    return {
      ...plain,
      bodyRich: resolveRichMessageImages(plain.bodyRich, await this.#shownImages(message.id, root, plain.bodyRich)),
      attachmentText: text ?? undefined,
      attachments: attachmentParts(root).flatMap((part) => messageAttachment(part) ?? []),
    }
  }

  async #shownImages(messageId: string, root: GmailPart, body: RichMessageBody | undefined): Promise<InlineImage[]> {
    const shownIds = richMessageContentIds(body)
    const images: InlineImage[] = []
    for (const { part, contentId, mimeType } of shownIds.length > 0 ? inlineImageParts(root) : []) {
      if (!shownIds.includes(normaliseContentId(contentId)) || (part.body?.size ?? 0) > MAX_IMAGE_BYTES) continue
      const data = await this.#attachmentData(messageId, part).catch((error: unknown) => {
        if (isUnanswered(error)) throw error
        return null // the text is worth more than its image
      })
      if (data) images.push({ contentId, mimeType, data })
    }
    return images
  }

  /** Null when Gmail has no bytes for the part. */
  async #attachmentData(messageId: string, { body }: GmailPart): Promise<Uint8Array | null> {
    if (body?.data !== undefined) return decode(body.data)
    if (!body?.attachmentId) return null
    try {
      const content = attachmentContent(this.#client, messageId, body.attachmentId)
      return await this.#fileRequests.answer(messageId, content)
    } catch (error) {
      if (error instanceof GmailError && error.status === 404) return null
      throw error
    }
  }
}

/** Null when Gmail sends none. */
export async function attachmentContent(
  client: GmailClient,
  messageId: string,
  attachmentId: string,
): Promise<Uint8Array | null> {
  const path = `${messagePath(messageId)}/attachments/${encodeURIComponent(attachmentId)}`
  const content = await client.get<GmailPartBody>(path, { fields: 'data,size' })
  return content?.data === undefined ? null : decode(content.data)
}

function toMessageInput(message: GmailMessage, context: SyncContext): MessageInput {
  const { id, threadId = id, labelIds = [], snippet, payload = {} } = message
  const html = contentOfType(payload, 'text/html')
  const [from] = addressesIn(headerOf(message, 'From'))
  return {
    id,
    providerMessageId: id,
    threadId,
    providerThreadId: threadId,
    accountId: context.accountId,
    folderId: folderFor(message),
    locationIds: labelIds,
    internetMessageId: headerOf(message, 'Message-ID'),
    from,
    replyTo: addressesIn(headerOf(message, 'Reply-To')),
    to: addressesIn(headerOf(message, 'To')),
    cc: addressesIn(headerOf(message, 'Cc')),
    subject: headerOf(message, 'Subject'),
    preview: snippet && htmlToText(snippet), // Gmail gives it as HTML
    bodyText: bodyTextOf(payload, html),
    bodyRich: html === undefined ? undefined : richMessageBody(html),
    receivedAt: receivedAt(message),
    isRead: !labelIds.includes('UNREAD'),
    isFromMe: labelIds.includes('SENT') || context.myAddresses.has(from?.address?.toLowerCase() ?? ''),
    hasAttachments: partsOf(payload).some((part) => !!part.filename),
    webLink: `https://mail.google.com/mail/?authuser=${encodeURIComponent(context.mailbox)}#all/${threadId}`,
  }
}

function folderFor({ labelIds = [] }: GmailMessage): string | undefined {
  if (labelIds.includes('TRASH')) return undefined
  return ['INBOX', 'SENT'].find((label) => labelIds.includes(label))
}

function headerOf({ payload }: GmailMessage, name: string): string | undefined {
  return payload?.headers?.find((header) => header.name.toLowerCase() === name.toLowerCase())?.value
}

function receivedAt({ internalDate }: GmailMessage): string {
  const date = new Date(Number(internalDate))
  return (Number.isNaN(date.getTime()) ? new Date() : date).toISOString()
}

function messageAttachment({ filename, mimeType, body }: GmailPart): MessageAttachment | null {
  if (!body?.attachmentId) return null
  return {
    id: body.attachmentId,
    filename: filename || 'attachment',
    mimeType,
    sizeBytes: body.size,
    isInline: false,
  }
}
