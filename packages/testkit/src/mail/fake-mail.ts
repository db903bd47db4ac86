import type { MailAddress, MessageInput } from '@tolvane/core/mail-source.ts'
import { asHtml } from './body-forms.ts'

/** A mail as a test writes it down, for either provider's fake mailbox. What it leaves out is made up. */
export interface FakeMail {
  readonly id?: string
  /** A folder's id or well-known name. */
  readonly folder?: string
  readonly conversationId?: string
  readonly internetMessageId?: string
  readonly subject?: string
  /** As "Name <address>" or the bare address, like every address here. */
  readonly from?: string
  readonly to?: readonly string[]
  readonly cc?: readonly string[]
  readonly replyTo?: readonly string[]
  readonly html?: string
  /** The body of a mail without HTML. */
  readonly text?: string
  readonly receivedAt?: string
  readonly isRead?: boolean
  readonly attachments?: readonly FakeAttachment[]
}

export interface FakeAttachment {
  readonly name: string
  readonly contentType?: string
  /** Null for what has no bytes of its own, such as a link to a file in the cloud. */
  readonly content: Uint8Array | string | null
  /** Makes it part of the text: an image that the HTML names as "cid:…". */
  readonly contentId?: string
}

/** A made-up message as a mailbox gets it: `for (const message of madeUpMail(20_000)) mailbox.add(fakeMail(message))`. */
export function fakeMail(message: MessageInput): FakeMail {
  return {
    id: message.id,
    folder: message.isFromMe ? 'sentitems' : 'inbox',
    conversationId: message.threadId,
    internetMessageId: message.internetMessageId,
    subject: message.subject,
    from: written(message.from ?? {}),
    to: message.to.map(written),
    cc: message.cc.map(written),
    html: message.bodyRich && asHtml(message.bodyRich),
    receivedAt: message.receivedAt,
    isRead: message.isRead,
    attachments: message.attachments?.map(({ filename, mimeType }) => ({
      name: filename,
      contentType: mimeType,
      content: `The content of ${filename}.`,
    })),
  }
}

function written({ name, address }: MailAddress): string {
  return `${name} <${address}>`
}
