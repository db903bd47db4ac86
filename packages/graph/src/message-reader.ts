import { setImmediate } from 'node:timers/promises'
import type { AttachmentContext } from '@tolvane/core/attachment-input.ts'
import { FileRequests, isUnanswered } from '@tolvane/core/file-requests.ts'
import type { MailAddress, MessageInput, SyncContext } from '@tolvane/core/mail-source.ts'
import { isWrittenByUser } from '@tolvane/core/own-mail.ts'
import { contentIdsIn } from '@tolvane/core/text/content-ids.ts'
import { readHtml, withImages } from '@tolvane/core/text/html-text.ts'
import {
  type InlineImage,
  MAX_IMAGE_BYTES,
  normaliseContentId,
  richMessageContentIds,
} from '@tolvane/core/text/rich-message-images.ts'
import type { GraphClient } from './graph-client.ts'
import { isRefusal } from './graph-error.ts'
import type { GraphAttachment, GraphMessage, GraphRecipient } from './graph-records.ts'
import { messagePath } from './graph-requests.ts'
import { attachmentInput, fileContent, isBeingChecked, listFiles, messageAttachment } from './message-files.ts'

/** All but the text. */
const ENVELOPE_FIELDS = [
  'id',
  'conversationId',
  'internetMessageId',
  'parentFolderId',
  'subject',
  'bodyPreview',
  'from',
  'sender',
  'replyTo',
  'toRecipients',
  'ccRecipients',
  'receivedDateTime',
  'isRead',
  'isDraft',
  'hasAttachments',
  'webLink',
] as const

export const MESSAGE_FIELDS = [...ENVELOPE_FIELDS, 'body'] as const

export const MESSAGE_SELECT = MESSAGE_FIELDS.join(',')

export const PREFER_HTML_BODY = 'outlook.body-content-type="html"'

/** Turns Graph's messages into ours, and fetches the images and files that belong to them. */
export class MessageReader {
  /** For whatever is asked about a single message. */
  readonly requests = new FileRequests(isRefusal)
  readonly #client: GraphClient
  readonly #attachmentContext?: AttachmentContext

  constructor(client: GraphClient, attachmentContext?: AttachmentContext) {
    this.#client = client
    this.#attachmentContext = attachmentContext
  }

  /** For a message that is asked for by its id. */
  selectFor(id: string, context: SyncContext): string {
    return this.#isComplete(id, context) ? ENVELOPE_FIELDS.join(',') : MESSAGE_SELECT
  }

  /** Of what is mirrored already only what can change. */
  async messageInput(message: GraphMessage, context: SyncContext): Promise<MessageInput> {
    await setImmediate() // a page of mail converted in one go would hold up everything else
    const envelope = toMessageInput(message, context)
    if (this.#isComplete(message.id, context)) return envelope
    this.requests.givenUp.delete(message.id)
    const isFromMe = envelope.isFromMe
      ? !(await this.#isCopiedToSent(envelope, context))
      : await this.#isFiledFromSent(envelope, context)
    const input = { ...envelope, isFromMe, ...this.#text(message) }
    const imageIds = richMessageContentIds(input.bodyRich)
    if (imageIds.length === 0 && !input.hasAttachments) return input
    const plain = { ...input, ...textWith([], input) }
    try {
      return { ...plain, ...(await this.#files(input, imageIds, contentIdsIn(htmlOf(message) ?? ''))) }
    } catch (error) {
      if (isUnanswered(error)) throw error
      return plain // a mail must not be lost because of its files
    }
  }

  /**
   * Rules and other programs also file there what somebody has written to the user, perhaps from an address that both write
   * from. Its sender doesn't tell, but only what was delivered has a Return-Path. Few mails under Sent name the user as a
   * reader, so few are asked about.
   */
  async #isCopiedToSent({ id, folderId, ...head }: MessageInput, context: SyncContext): Promise<boolean> {
    if (folderId !== context.sentFolderId || isWrittenByUser(head, context)) return false
    const addresses = context.usualAddresses?.() ?? context.myAddresses
    if (![...head.to, ...head.cc].some(({ address = '' }) => addresses.has(address.toLowerCase()))) return false
    const headers = await this.#headers(id)
    return headers?.some(({ name }) => name?.toLowerCase() === 'return-path') === true
  }

  /**
   * Answers can be filed with their conversation, and name an address that the user doesn't sign in with. Others may write from
   * it, too, but what they write was delivered, and so has headers.
   */
  async #isFiledFromSent({ id, from }: MessageInput, context: SyncContext): Promise<boolean> {
    const address = from?.address?.toLowerCase() ?? ''
    if (context.myAddresses.has(address) || !context.usualAddresses?.().has(address)) return false
    return (await this.#headers(id))?.length === 0
  }

  /** Null when Outlook won't tell. Asked patiently, since whose mail it is can't be changed later. */
  async #headers(id: string): Promise<NonNullable<GraphMessage['internetMessageHeaders']> | null> {
    const path = `${messagePath(id)}?$select=internetMessageHeaders`
    const message = await this.requests.answer(id, this.#client.get<GraphMessage>(path))
    return message ? (message.internetMessageHeaders ?? []) : null
  }

  #text(message: GraphMessage): Pick<MessageInput, 'bodyText' | 'bodyRich'> {
    try {
      return textOf(message)
    } catch (error) {
      console.warn('[graph] the text of a message could not be read and is left for later:', error)
      this.requests.givenUp.add(message.id)
      return {} // or it would keep all other mail away
    }
  }

  /** A mark set on a mail is no reason to fetch its text and files again. */
  #isComplete(id: string, context: SyncContext): boolean {
    return context.hasText?.(id) === true && !this.requests.givenUp.has(id)
  }

  async #files(input: MessageInput, imageIds: string[], namedIds: ReadonlySet<string>): Promise<Partial<MessageInput>> {
    const { id } = input
    const listed = await this.requests.answer(id, listFiles(this.#client, id))
    if (!listed) return {}
    if (listed.some(isBeingChecked)) this.requests.givenUp.add(id)
    const images: InlineImage[] = []
    for (const image of listed.filter((file) => isShown(file, imageIds))) {
      const { contentId, contentType } = image
      const data = await this.#content(id, image)
      if (data && contentId && contentType) images.push({ contentId, mimeType: contentType, data })
    }
    const files = listed.filter((file) => !isPartOfText(file, namedIds))
    const inputs = files.map((file) => attachmentInput(file, () => this.#content(id, file)))
    return {
      ...textWith(images, input),
      attachmentText: (await this.#attachmentContext?.(inputs)) ?? undefined,
      attachments: listed.map(messageAttachment),
    }
  }

  #content(messageId: string, file: GraphAttachment): Promise<Uint8Array | null> {
    return this.requests.file(messageId, fileContent(this.#client, messageId, file, false))
  }
}

/** Phones also send files inline that the text doesn't name. */
function isPartOfText({ isInline, contentId }: GraphAttachment, namedIds: ReadonlySet<string>): boolean {
  return isInline === true && namedIds.has(normaliseContentId(contentId ?? ''))
}

function isShown({ isInline, contentId, size }: GraphAttachment, imageIds: string[]): boolean {
  return (
    isInline === true &&
    !!contentId &&
    imageIds.includes(normaliseContentId(contentId)) &&
    (size ?? 0) <= MAX_IMAGE_BYTES
  )
}

function toMessageInput(message: GraphMessage, context: SyncContext): MessageInput {
  const { id, parentFolderId } = message
  const isDraft = message.isDraft === true
  // Drafts and some calendar mail have no conversation. Each is one of its own.
  const threadId = message.conversationId || id
  const from = mailAddress(message.from ?? message.sender)
  const replyTo = mailAddresses(message.replyTo)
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
    replyTo,
    to: mailAddresses(message.toRecipients),
    cc: mailAddresses(message.ccRecipients),
    subject: message.subject ?? undefined,
    preview: message.bodyPreview ?? undefined,
    receivedAt: message.receivedDateTime ?? new Date().toISOString(),
    isRead: message.isRead === true,
    isFromMe: isDraft || (parentFolderId ?? '') === context.sentFolderId || isWrittenByUser({ from, replyTo }, context),
    isDraft: isDraft || undefined,
    hasAttachments: message.hasAttachments === true,
    webLink: message.webLink ?? undefined,
  }
}

function textOf(message: GraphMessage): Pick<MessageInput, 'bodyText' | 'bodyRich'> {
  const html = htmlOf(message)
  if (html === null) return { bodyText: message.body?.content ?? '' }
  const { text, rich } = readHtml(html)
  return { bodyText: text, bodyRich: rich }
}

function textWith(
  images: readonly InlineImage[],
  { bodyText = '', bodyRich }: MessageInput,
): Pick<MessageInput, 'bodyText' | 'bodyRich'> {
  if (!bodyRich) return {}
  const { text, rich } = withImages({ text: bodyText, rich: bodyRich }, images)
  return { bodyText: text, bodyRich: rich }
}

/** Null for a mail in plain text. */
function htmlOf({ body }: GraphMessage): string | null {
  return body?.contentType?.toLowerCase() === 'html' ? (body.content ?? '') : null
}

function mailAddresses(recipients: readonly GraphRecipient[] | null | undefined): MailAddress[] {
  return (recipients ?? []).flatMap((recipient) => mailAddress(recipient) ?? [])
}

function mailAddress(recipient: GraphRecipient | null | undefined): MailAddress | undefined {
  const { name, address } = recipient?.emailAddress ?? {}
  return name || address ? { name: name || undefined, address: address || undefined } : undefined
}
