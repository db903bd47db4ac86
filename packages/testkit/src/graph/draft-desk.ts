/*
 * Keeps drafts in the mailbox from the first write to the sending. A draft starts blank or as an
 * answer, is stored at once, and is then changed or given files through the mailbox by its id.
 * Small files arrive whole in `attach`; large ones go through `openSession` and then `upload`,
 * chunk by chunk, and reach the draft only when the last byte is there. Open sessions live in this
 * object alone, under their tokens, and end by the clock that it was given.
 */
import { randomUUID } from 'node:crypto'
import type { Clock } from '@tolvane/core/clock.ts'
import { checkUpdate } from './contract.ts'
import type { FakeMailbox } from './fake-mailbox.ts'
import { type GraphAnswer, Refusal } from './graph-answers.ts'
import { type GraphRecord, messageRecord, newId, preview, recipient, wholeSeconds } from './message-record.ts'

const MAX_FILE_BYTES = 3_145_611
/**
 * Lies below MAX_FILE_BYTES, so a file of 2,500,000 bytes can go either way: whole or through a
 * session.
 */
const MIN_SESSION_BYTES = 2_097_152
const MAX_CHUNK_BYTES = 4_000_000
const MAX_MESSAGE_BYTES = 35_000_000
const SESSION_MS = 60 * 60_000

interface UploadSession {
  readonly messageId: string
  readonly name: string
  readonly contentType: string
  readonly size: number
  readonly endsAt: number
  readonly chunks: Buffer[]
}

/** Writes drafts, fills them with files and sends them. */
export class DraftDesk {
  readonly #mailbox: FakeMailbox
  readonly #clock: Clock
  readonly #uploads = new Map<string, UploadSession>()

  constructor(mailbox: FakeMailbox, clock: Clock) {
    this.#mailbox = mailbox
    this.#clock = clock
  }

  create(fields: Readonly<Record<string, unknown>>): GraphRecord {
    const { internetMessageHeaders = [] } = fields as Partial<GraphRecord>
    // Checked before the draft is stored, so a refused request leaves nothing behind in the
    // mailbox.
    const foreign = internetMessageHeaders.find(({ name }) => !/^x-/i.test(name))
    if (foreign) {
      const message = `The internet message header name '${foreign.name}' should start with 'x-' or 'X-'.`
      throw new Refusal(400, 'InvalidInternetMessageHeader', message)
    }
    const draft = this.#blankDraft()
    this.#mailbox.put(draft)
    return this.#write(draft, fields)
  }

  change(message: GraphRecord, fields: Readonly<Record<string, unknown>>): GraphRecord {
    checkUpdate(fields, message.isDraft)
    return this.#write(message, fields)
  }

  /** A draft that already holds the quoted original; a forward holds its files as well. */
  answerTo(original: GraphRecord, kind: string): GraphRecord {
    const forward = kind === 'createForward'
    // Reply addresses take the place of the sender rather than joining it. A message with neither
    // gives a draft without an author to answer.
    const author = original.replyTo.length > 0 ? original.replyTo : original.from ? [original.from] : []
    const others = original.toRecipients.filter(({ emailAddress }) => emailAddress.address !== this.#mailbox.address)
    const draft: GraphRecord = {
      ...this.#blankDraft(original.conversationId),
      subject: `${forward ? 'FW' : 'RE'}: ${original.subject}`,
      toRecipients: forward ? [] : kind === 'createReplyAll' ? [...author, ...others] : author,
      ccRecipients: kind === 'createReplyAll' ? original.ccRecipients : [],
      body: this.#mailbox.quote(original),
    }
    // Has to come before the files, which are attached by the draft's id.
    this.#mailbox.put(draft)
    for (const attachment of this.#mailbox.attachments(original.id)) {
      const { name, contentType, contentId, content, isInline } = attachment
      // A reply leaves ordinary files out but keeps inline ones, since the quoted body may still
      // show them.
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
    if (!draft.isDraft && !this.#mailbox.habits.sendsSentMailAgain) {
      throw new Refusal(400, 'ErrorInvalidOperation', 'The message was already sent.')
    }
    const to = [...draft.toRecipients, ...draft.ccRecipients, ...draft.bccRecipients]
    if (to.length === 0) throw new Refusal(400, 'ErrorInvalidRecipients', 'At least one recipient is not valid.')
    this.#mailbox.deliver(draft.id)
  }

  attach(draft: GraphRecord, body: Readonly<Record<string, unknown>>): GraphAnswer {
    const content = Buffer.from(String(body.contentBytes), 'base64')
    // Limits apply to the decoded bytes, not to the longer base64 text that was sent.
    if (content.length > MAX_FILE_BYTES) throw tooLarge()
    this.#checkSize(draft, content.length)
    this.#mailbox.attach(draft.id, { name: String(body.name), contentType: String(body.contentType), content })
    return { status: 201, body: { '@odata.type': body['@odata.type'], name: body.name } }
  }

  openSession(draft: GraphRecord, { AttachmentItem }: Readonly<Record<string, unknown>>): GraphAnswer {
    const { name, contentType, size } = AttachmentItem as Pick<UploadSession, 'name' | 'contentType' | 'size'>
    if (size < MIN_SESSION_BYTES) {
      const message = 'The attachment size is too small for an upload session.'
      throw new Refusal(400, 'ErrorAttachmentSizeShouldNotBeLessThanMinimumSize', message)
    }
    // Counts the size that was announced, before any byte has come. `upload` holds the chunks to
    // that same size and doesn't check the total again.
    this.#checkSize(draft, size)
    const token = randomUUID()
    const endsAt = this.#clock.now().getTime() + SESSION_MS
    this.#uploads.set(token, { messageId: draft.id, name, contentType, size, endsAt, chunks: [] })
    const uploadUrl = `https://outlook.office.com/api/v2.0/AttachmentSessions?authtoken=${token}`
    const expirationDateTime = new Date(endsAt).toISOString()
    return { status: 201, body: { uploadUrl, expirationDateTime, nextExpectedRanges: ['0-'] } }
  }

  /** Null when the session isn't one of this mailbox, or no more. */
  upload(token: string, range: string, bytes: Buffer): GraphAnswer | null {
    const session = this.#uploads.get(token)
    // Null rather than an error, because the caller asks the desk of each mailbox in turn and
    // refuses only when none knows the token.
    if (!session || session.endsAt < this.#clock.now().getTime()) return null
    const start = session.chunks.reduce((sum, chunk) => sum + chunk.length, 0)
    const end = start + bytes.length
    // Chunks must come in order and without gaps, and the last position is inclusive. For a file
    // of 5,000,000 bytes, a first chunk of 3,000,000 is "bytes 0-2999999/5000000" and the next has
    // to be "bytes 3000000-4999999/5000000". A refused chunk isn't kept, so the same start is
    // still expected afterwards.
    if (range !== `bytes ${start}-${end - 1}/${session.size}` || bytes.length >= MAX_CHUNK_BYTES) {
      throw new Refusal(416, 'InvalidRange', `Expected the bytes from ${start} on, but got "${range}".`)
    }
    session.chunks.push(bytes)
    if (end < session.size) return { status: 200, body: { nextExpectedRanges: [String(end)] } }
    // The token is used up with the last chunk; whatever comes under it later finds no session.
    this.#uploads.delete(token)
    this.#mailbox.attach(session.messageId, { ...session, content: Buffer.concat(session.chunks) })
    return { status: 201 }
  }

  #checkSize(draft: GraphRecord, more: number): void {
    const held = this.#mailbox.attachments(draft.id).reduce((sum, { size }) => sum + size, 0)
    if (held + more > MAX_MESSAGE_BYTES) throw tooLarge()
  }

  #write(message: GraphRecord, fields: Partial<GraphRecord>): GraphRecord {
    const { contentType, content } = fields.body ?? message.body
    const body = { contentType: contentType.toLowerCase(), content }
    // The preview is derived from the body, so both are replaced together. Without a new body
    // neither is touched, and the fallback above only keeps the destructuring from failing.
    this.#mailbox.change(message.id, { ...fields, ...(fields.body && { body, bodyPreview: preview(content) }) })
    return message
  }

  #blankDraft(conversationId = newId('conversation')): GraphRecord {
    return messageRecord({
      conversationId,
      parentFolderId: this.#mailbox.wellKnown.get('drafts') ?? '',
      from: recipient(`${this.#mailbox.name} <${this.#mailbox.address}>`),
      receivedDateTime: wholeSeconds(this.#clock.now()),
      isRead: true,
      isDraft: true,
    })
  }
}

const tooLarge = () => new Refusal(413, 'ErrorMessageSizeExceeded', 'The message exceeds the maximum supported size.')
