import { setImmediate } from 'node:timers/promises'
import type { AttachmentContext, AttachmentInput } from '@tolvane/core/attachment-input.ts'
import { FileRequests, isUnanswered } from '@tolvane/core/file-requests.ts'
import type { MailAddress, MessageAttachment, MessageInput, SyncContext } from '@tolvane/core/mail-source.ts'
import { htmlToText } from '@tolvane/core/text/html-text.ts'
import {
  type InlineImage,
  normaliseContentId,
  resolveRichMessageImages,
  richMessageBody,
  richMessageContentIds,
} from '@tolvane/core/text/rich-message.ts'
import type { GraphClient } from './graph-client.ts'
import { contentOf, type GraphAttachment, type GraphMessage, type GraphRecipient } from './graph-records.ts'
import { messagePath, wholeList } from './graph-requests.ts'

export const MESSAGE_SELECT = [
  'id',
  'conversationId',
  'internetMessageId',
  'parentFolderId',
  'subject',
  'bodyPreview',
  'body',
  'from',
  'sender',
  'replyTo',
  'toRecipients',
  'ccRecipients',
  'receivedDateTime',
  'isRead',
  'hasAttachments',
  'webLink',
].join(',')

export const PREFER_HTML_BODY = 'outlook.body-content-type="html"'

const MAX_IMAGE_BYTES = 2 * 1024 * 1024

/** Turns Graph's messages into ours, and fetches the images and files that belong to them. */
export class MessageReader {
  readonly #client: GraphClient
  readonly #fileRequests = new FileRequests()
  readonly #attachmentContext?: AttachmentContext

  constructor(client: GraphClient, attachmentContext?: AttachmentContext) {
    this.#client = client
    this.#attachmentContext = attachmentContext
  }

  async messageInput(message: GraphMessage, context: SyncContext): Promise<MessageInput> {
    await setImmediate() // a page of mail converted in one go would hold up everything else
    const plain = toMessageInput(message, context)
    const imageIds = richMessageContentIds(plain.bodyRich)
    if (imageIds.length === 0 && !plain.hasAttachments) return plain
    try {
      return { ...plain, ...(await this.#files(plain, imageIds)) }
    } catch (error) {
      if (isUnanswered(error)) throw error
      return plain // a mail must not be lost because of its files
    }
  }

  async #files({ id, bodyRich }: MessageInput, imageIds: string[]): Promise<Partial<MessageInput>> {
    const select = 'id,name,contentType,size,isInline,contentId'
    const list = wholeList<GraphAttachment>(this.#client, `${messagePath(id)}/attachments?$select=${select}`)
    const listed = await this.#fileRequests.answer(id, list)
    if (!listed) return {}
    const images: InlineImage[] = []
    for (const attachment of listed.filter((each) => isShown(each, imageIds))) {
      const image = await this.#image(id, attachment.id)
      if (image) images.push(image)
    }
    const files = listed.filter((attachment) => !attachment.isInline)
    const attachmentText = await this.#attachmentContext?.(files.map((file) => this.#attachmentInput(id, file)))
    return {
      bodyRich: resolveRichMessageImages(bodyRich, images),
      attachmentText: attachmentText ?? undefined,
      attachments: listed.map(messageAttachment),
    }
  }

  async #image(messageId: string, id: string): Promise<InlineImage | null> {
    const image = await this.#attachment(messageId, id, 'id,contentType,size,isInline,contentId,contentBytes')
    const data = contentOf(image)
    return image?.contentId && image.contentType && data
      ? { contentId: image.contentId, mimeType: image.contentType, data }
      : null
  }

  #attachmentInput(messageId: string, { id, name, contentType, size }: GraphAttachment): AttachmentInput {
    return {
      filename: name || 'attachment',
      mimeType: contentType ?? undefined,
      size: size ?? undefined,
      load: async () => {
        const file = await this.#attachment(messageId, id, 'id,contentType,size,isInline,name,contentBytes')
        return contentOf(file)
      },
    }
  }

  #attachment(messageId: string, id: string, select: string): Promise<GraphAttachment | null | undefined> {
    const path = `${messagePath(messageId)}/attachments/${encodeURIComponent(id)}?$select=${select}`
    return this.#fileRequests.answer(messageId, this.#client.get<GraphAttachment>(path))
  }
}

function isShown({ isInline, contentId, size }: GraphAttachment, imageIds: string[]): boolean {
  return (
    isInline === true &&
    !!contentId &&
    imageIds.includes(normaliseContentId(contentId)) &&
    (size ?? 0) <= MAX_IMAGE_BYTES
  )
}

function messageAttachment({ id, name, contentType, size, isInline }: GraphAttachment): MessageAttachment {
  return {
    id,
    filename: name || 'attachment',
    mimeType: contentType ?? undefined,
    sizeBytes: size ?? undefined,
    isInline: isInline === true,
  }
}

function toMessageInput(message: GraphMessage, context: SyncContext): MessageInput {
  const { id, parentFolderId, body } = message
  // Drafts and some calendar mail have no conversation. Each is one of its own.
  const threadId = message.conversationId || id
  const from = mailAddress(message.from ?? message.sender)
  const html = body?.contentType?.toLowerCase() === 'html' ? (body.content ?? '') : null
  return {
    id,
    providerMessageId: id,
    threadId,
    providerThreadId: threadId,
    accountId: context.accountId,
    folderId: parentFolderId ?? undefined,
    locationIds: parentFolderId ? [parentFolderId] : undefined,
    internetMessageId: message.internetMessageId ?? undefined,
    from,
    replyTo: mailAddresses(message.replyTo),
    to: mailAddresses(message.toRecipients),
    cc: mailAddresses(message.ccRecipients),
    subject: message.subject ?? undefined,
    preview: message.bodyPreview ?? undefined,
    bodyText: html === null ? (body?.content ?? undefined) : htmlToText(html) || undefined,
    bodyRich: html === null ? undefined : richMessageBody(html),
    receivedAt: message.receivedDateTime ?? new Date().toISOString(),
    isRead: message.isRead === true,
    isFromMe: context.myAddresses.has(from?.address?.toLowerCase() ?? ''),
    hasAttachments: message.hasAttachments === true,
    webLink: message.webLink ?? undefined,
  }
}

function mailAddresses(recipients: readonly GraphRecipient[] | null | undefined): MailAddress[] {
  return (recipients ?? []).flatMap((recipient) => mailAddress(recipient) ?? [])
}

function mailAddress(recipient: GraphRecipient | null | undefined): MailAddress | undefined {
  const { name, address } = recipient?.emailAddress ?? {}
  return name || address ? { name: name || undefined, address: address || undefined } : undefined
}
