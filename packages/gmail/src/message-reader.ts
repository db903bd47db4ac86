import { setImmediate } from 'node:timers/promises'
import { mapBounded } from '@tolvane/core/bounded.ts'
import { FileRequests, isUnanswered } from '@tolvane/core/file-requests.ts'
import type { MessageAttachment, MessageInput, SyncContext } from '@tolvane/core/mail-source.ts'
import { isWrittenByUser } from '@tolvane/core/own-mail.ts'
import { htmlToText, withImages } from '@tolvane/core/text/html-text.ts'
import {
  type InlineImage,
  MAX_IMAGE_BYTES,
  normaliseContentId,
  richMessageContentIds,
} from '@tolvane/core/text/rich-message-images.ts'
import type { RichMessageBody } from '@tolvane/core/text/rich-message-types.ts'
import { addressesIn } from './address-header.ts'
import { attachmentParts, attachmentText, filenameOf, hasFiles, inlineImageParts } from './gmail-attachments.ts'
import type { GmailClient } from './gmail-client.ts'
import { isRefusal } from './gmail-error.ts'
import type { GmailMessage, GmailPart } from './gmail-records.ts'
import { DISCARDED, locationsOf, UNREAD } from './labels.ts'
import { messageBody } from './message-body.ts'
import { partContent, partName } from './part-content.ts'

/** Turns Gmail's messages into ours, and fetches the texts, images and files that belong to them. */
export class MessageReader {
  /** For whatever is asked about a single message. */
  readonly requests = new FileRequests(isRefusal)
  readonly #client: GmailClient

  constructor(client: GmailClient) {
    this.#client = client
  }

  /** Of what is mirrored already, only what can change. */
  messageInputs(messages: readonly GmailMessage[], context: SyncContext): Promise<MessageInput[]> {
    return mapBounded(messages, 3, async (message) => {
      await setImmediate() // a page of mail converted in one go would hold up everything else
      const input = toMessageInput(message, context)
      const wasIncomplete = this.requests.givenUp.delete(message.id)
      if (context.hasText?.(message.id) && !wasIncomplete) return input
      try {
        return { ...input, ...(await this.#contentOf(message)) }
      } catch (error) {
        if (isUnanswered(error)) throw error
        console.warn('[gmail] the text of a message could not be read and is left for later:', error)
        this.requests.givenUp.add(message.id)
        return input // or it would keep all other mail away
      }
    })
  }

  /** A long text comes by itself. What is kept back of it must not be stored as an empty one, over the text that may be there. */
  async #contentOf(message: GmailMessage): Promise<Partial<MessageInput>> {
    const { id, payload: root = {} } = message
    const content = await messageBody(root, (part) => this.requests.answer(id, partContent(this.#client, id, part)))
    if (this.requests.givenUp.has(id)) return {}
    const filesText = await attachmentText(message, (part) => this.#content(id, part))
    const { text, rich } = withImages(content, await this.#shownImages(id, root, content.rich))
    return {
      bodyText: text,
      bodyRich: rich,
      attachmentText: filesText ?? undefined,
    }
  }

  async #shownImages(messageId: string, root: GmailPart, body: RichMessageBody | undefined): Promise<InlineImage[]> {
    const shownIds = richMessageContentIds(body)
    const images: InlineImage[] = []
    for (const { part, contentId, mimeType } of shownIds.length > 0 ? inlineImageParts(root) : []) {
      if (!shownIds.includes(normaliseContentId(contentId)) || (part.body?.size ?? 0) > MAX_IMAGE_BYTES) continue
      const data = await this.#content(messageId, part)
      if (data) images.push({ contentId, mimeType, data })
    }
    return images
  }

  #content(messageId: string, file: GmailPart): Promise<Buffer | null> {
    return this.requests.file(messageId, partContent(this.#client, messageId, file))
  }
}

function toMessageInput(message: GmailMessage, context: SyncContext): MessageInput {
  const { id, threadId = id, labelIds = [], snippet, payload = {} } = message
  const [from] = addressesIn(headerOf(message, 'From'))
  const replyTo = addressesIn(headerOf(message, 'Reply-To'))
  return {
    id,
    providerMessageId: id,
    threadId,
    providerThreadId: threadId,
    accountId: context.accountId,
    folderId: folderOf(message),
    locationIds: locationsOf(labelIds),
    internetMessageId: headerOf(message, 'Message-ID'),
    from,
    replyTo,
    to: addressesIn(headerOf(message, 'To')),
    cc: addressesIn(headerOf(message, 'Cc')),
    subject: headerOf(message, 'Subject'),
    preview: snippet && htmlToText(snippet), // Gmail gives it as HTML
    receivedAt: receivedAt(message),
    isRead: !labelIds.includes(UNREAD),
    isFromMe: labelIds.includes('SENT') || isDraft(message) || isWrittenByUser({ from, replyTo }, context),
    isDraft: isDraft(message) || undefined,
    hasAttachments: hasFiles(payload),
    webLink: `https://mail.google.com/mail/?authuser=${encodeURIComponent(context.mailbox)}#all/${threadId}`,
    attachments: attachmentParts(payload).map(messageAttachment),
  }
}

/** The watched folder that holds the message, if there is one. */
export function folderOf({ labelIds = [] }: GmailMessage): string | undefined {
  return ['INBOX', 'SENT'].find((label) => labelIds.includes(label))
}

export function isDraft({ labelIds = [] }: GmailMessage): boolean {
  return labelIds.includes('DRAFT')
}

export function isDiscarded({ labelIds = [] }: GmailMessage): boolean {
  return DISCARDED.some((label) => labelIds.includes(label))
}

function headerOf({ payload }: GmailMessage, name: string): string | undefined {
  return payload?.headers?.find((header) => header.name.toLowerCase() === name.toLowerCase())?.value
}

function receivedAt({ internalDate }: GmailMessage): string {
  const date = new Date(Number(internalDate))
  return (Number.isNaN(date.getTime()) ? new Date() : date).toISOString()
}

/** Known by its place in the message, since Gmail's own ids of files end, and small files have none. */
function messageAttachment(part: GmailPart): MessageAttachment {
  const { mimeType, body } = part
  return { id: partName(part), filename: filenameOf(part), mimeType, sizeBytes: body?.size, isInline: false }
}
