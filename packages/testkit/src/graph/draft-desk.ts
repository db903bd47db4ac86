import { randomUUID } from 'node:crypto'
import {
  type FakeMailbox,
  type GraphRecipient,
  type GraphRecord,
  newId,
  preview,
  recipient,
  withoutMilliseconds,
} from './fake-mailbox.ts'
import { type GraphAnswer, Refusal } from './graph-answers.ts'

const MAX_INLINE_FILE = 3 * 1024 * 1024
const MAX_CHUNK = 4 * 1024 * 1024

interface UploadSession {
  readonly messageId: string
  readonly name: string
  readonly contentType: string
  readonly size: number
  readonly chunks: Buffer[]
}

/** Writes drafts, fills them with files and sends them. */
export class DraftDesk {
  readonly #mailbox: FakeMailbox
  readonly #uploads = new Map<string, UploadSession>()

  constructor(mailbox: FakeMailbox) {
    this.#mailbox = mailbox
  }

  create(fields: Record<string, unknown>): GraphRecord {
    const { internetMessageHeaders = [] } = fields as Partial<GraphRecord>
    return this.change({ ...this.#blankDraft(), internetMessageHeaders }, fields)
  }

  /** Custom headers are taken for a new message alone, and dropped in silence here. */
  change(message: GraphRecord, { internetMessageHeaders: _, ...fields }: Record<string, unknown>): GraphRecord {
    Object.assign(message, fields)
    const { contentType, content } = message.body
    message.body = { contentType: contentType.toLowerCase(), content }
    message.bodyPreview = preview(content)
    this.#mailbox.put(message)
    return message
  }

  /** A draft that already holds the quoted original; a forward holds its files as well. */
  answerTo(original: GraphRecord, kind: string): GraphRecord {
    const forward = kind === 'createForward'
    const author = original.replyTo.length > 0 ? original.replyTo : original.from ? [original.from] : []
    const draft = this.#blankDraft(original.conversationId)
    Object.assign(draft, {
      subject: `${forward ? 'FW' : 'RE'}: ${original.subject}`,
      toRecipients: forward ? [] : author,
      ccRecipients: kind === 'createReplyAll' ? original.ccRecipients : [],
      body: this.#mailbox.quote(original),
    })
    this.#mailbox.put(draft)
    for (const attachment of this.#mailbox.attachments(original.id)) {
      const { name, contentType, contentId, content, isInline } = attachment
      if (!forward && !isInline) continue
      this.#mailbox.attach(draft.id, {
        name,
        content,
        contentType: contentType ?? undefined,
        contentId: contentId ?? undefined,
      })
    }
    return draft
  }

  send(draft: GraphRecord): void {
    if (!draft.isDraft) throw new Refusal(400, 'ErrorInvalidOperation', 'The message was already sent.')
    const to: readonly GraphRecipient[] = [...draft.toRecipients, ...draft.ccRecipients, ...draft.bccRecipients]
    if (to.length === 0) throw new Refusal(400, 'ErrorInvalidRecipients', 'At least one recipient is not valid.')
    this.#mailbox.deliver(draft.id)
  }

  attach(draft: GraphRecord, body: Record<string, unknown>, inSession: boolean): GraphAnswer {
    if (inSession) return this.#openSession(draft, body.AttachmentItem as UploadSession)
    const content = Buffer.from(String(body.contentBytes), 'base64')
    if (content.length >= MAX_INLINE_FILE) {
      throw new Refusal(413, 'ErrorMessageSizeExceeded', 'The message exceeds the maximum supported size.')
    }
    this.#mailbox.attach(draft.id, { name: String(body.name), contentType: String(body.contentType), content })
    return { status: 201, body: { '@odata.type': body['@odata.type'], name: body.name } }
  }

  /** Null when the session isn't one of this mailbox. */
  upload(token: string, range: string, bytes: Buffer): GraphAnswer | null {
    const session = this.#uploads.get(token)
    if (!session) return null
    const start = session.chunks.reduce((sum, chunk) => sum + chunk.length, 0)
    const end = start + bytes.length
    if (range !== `bytes ${start}-${end - 1}/${session.size}` || bytes.length > MAX_CHUNK) {
      throw new Refusal(416, 'InvalidRange', `Expected the bytes from ${start} on, but got "${range}".`)
    }
    session.chunks.push(bytes)
    if (end < session.size) return { status: 200, body: { nextExpectedRanges: [String(end)] } }
    this.#uploads.delete(token)
    this.#mailbox.attach(session.messageId, { ...session, content: Buffer.concat(session.chunks) })
    return { status: 201 }
  }

  #openSession(draft: GraphRecord, file: UploadSession): GraphAnswer {
    const token = randomUUID()
    const { name, contentType, size } = file
    this.#uploads.set(token, { messageId: draft.id, name, contentType, size, chunks: [] })
    const uploadUrl = `https://outlook.office.com/api/v2.0/AttachmentSessions?authtoken=${token}`
    return { status: 201, body: { uploadUrl, nextExpectedRanges: ['0-'] } }
  }

  #blankDraft(conversationId = newId('conversation')): GraphRecord {
    const id = newId('message')
    const me = recipient(`${this.#mailbox.name} <${this.#mailbox.address}>`)
    const now = withoutMilliseconds(new Date().toISOString())
    return {
      id,
      conversationId,
      internetMessageId: `<${randomUUID()}@outlook.example>`,
      parentFolderId: this.#mailbox.wellKnown.get('drafts') ?? '',
      subject: '',
      bodyPreview: '',
      body: { contentType: 'text', content: '' },
      from: me,
      sender: me,
      replyTo: [],
      toRecipients: [],
      ccRecipients: [],
      bccRecipients: [],
      receivedDateTime: now,
      sentDateTime: now,
      isRead: true,
      isDraft: true,
      hasAttachments: false,
      webLink: `https://outlook.office365.com/owa/?ItemID=${id}`,
      internetMessageHeaders: [],
      singleValueExtendedProperties: [],
    }
  }
}
