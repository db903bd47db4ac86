import { randomUUID } from 'node:crypto'
import type { FakeAttachment, FakeMail } from '../mail/fake-mail.ts'

export interface GraphFolder {
  readonly id: string
  displayName: string
  readonly parentFolderId?: string
}

export interface GraphRecipient {
  readonly emailAddress: { readonly name?: string; readonly address?: string }
}

/** A message in the service's own words. */
export interface GraphRecord {
  readonly id: string
  readonly conversationId: string
  readonly internetMessageId: string
  parentFolderId: string
  subject: string
  bodyPreview: string
  body: { readonly contentType: string; readonly content: string }
  from?: GraphRecipient
  sender?: GraphRecipient
  replyTo: readonly GraphRecipient[]
  toRecipients: readonly GraphRecipient[]
  ccRecipients: readonly GraphRecipient[]
  bccRecipients: readonly GraphRecipient[]
  receivedDateTime: string
  sentDateTime: string
  isRead: boolean
  isDraft: boolean
  hasAttachments: boolean
  readonly webLink: string
  readonly internetMessageHeaders: readonly { readonly name: string; readonly value: string }[]
  singleValueExtendedProperties: readonly { readonly id: string; readonly value: string }[]
}

export interface GraphAttachment {
  readonly id: string
  readonly name: string
  readonly contentType: string | null
  readonly size: number
  readonly isInline: boolean
  readonly contentId: string | null
  readonly content: Buffer | null
}

const WELL_KNOWN = {
  inbox: 'Inbox',
  sentitems: 'Sent Items',
  archive: 'Archive',
  drafts: 'Drafts',
  deleteditems: 'Deleted Items',
  junkemail: 'Junk Email',
  outbox: 'Outbox',
}

/** One user's mailbox. A test changes it as somebody would from another device. */
export class FakeMailbox {
  readonly address: string
  readonly name: string
  readonly homeAccountId = `${randomUUID()}.${randomUUID()}`
  readonly folders = new Map<string, GraphFolder>()
  /** From well-known name to folder id. Delete one for a mailbox without that folder. */
  readonly wellKnown = new Map<string, string>()
  readonly messages = new Map<string, GraphRecord>()
  /** Every delivery, in order: a mail that went out twice is here twice. */
  readonly deliveries: GraphRecord[] = []
  /** The body of a draft that answers or forwards this original. */
  quote: (original: GraphRecord) => GraphRecord['body'] = quoted
  readonly #attachments = new Map<string, GraphAttachment[]>()
  /** For each folder when a message in it last changed or left it. */
  readonly #changes = new Map<string, Map<string, number>>()
  #version = 0

  constructor(address: string, name: string) {
    this.address = address
    this.name = name
    for (const [role, displayName] of Object.entries(WELL_KNOWN)) {
      this.wellKnown.set(role, this.addFolder(displayName).id)
    }
  }

  get version(): number {
    return this.#version
  }

  addFolder(displayName: string, parent?: string): GraphFolder {
    const folder = { id: newId('folder'), displayName, parentFolderId: parent && this.folder(parent)?.id }
    this.folders.set(folder.id, folder)
    return folder
  }

  folder(idOrName: string): GraphFolder | undefined {
    return this.folders.get(this.wellKnown.get(idOrName.toLowerCase()) ?? idOrName)
  }

  /** The messages of a folder, the newest first. */
  in(idOrName: string): GraphRecord[] {
    const folderId = this.#mustFind(idOrName).id
    return newestFirst([...this.messages.values()].filter((message) => message.parentFolderId === folderId))
  }

  /** Returns the message's id. */
  add(mail: FakeMail): string {
    const id = mail.id ?? newId('message')
    const body = mail.text === undefined ? (mail.html ?? '<p>Hello.</p>') : mail.text
    const receivedDateTime = withoutMilliseconds(mail.receivedAt ?? new Date().toISOString())
    const from = recipient(mail.from ?? 'Bea Ortega <bea@elsewhere.example>')
    this.put({
      id,
      conversationId: mail.conversationId ?? newId('conversation'),
      internetMessageId: mail.internetMessageId ?? `<${randomUUID()}@elsewhere.example>`,
      parentFolderId: this.#mustFind(mail.folder ?? 'inbox').id,
      subject: mail.subject ?? 'Hello',
      bodyPreview: preview(body),
      body: { contentType: mail.text === undefined ? 'html' : 'text', content: body },
      from,
      sender: from,
      replyTo: [],
      toRecipients: (mail.to ?? [this.address]).map(recipient),
      ccRecipients: (mail.cc ?? []).map(recipient),
      bccRecipients: [],
      receivedDateTime,
      sentDateTime: receivedDateTime,
      isRead: mail.isRead ?? false,
      isDraft: false,
      hasAttachments: false,
      webLink: `https://outlook.office365.com/owa/?ItemID=${id}`,
      internetMessageHeaders: [],
      singleValueExtendedProperties: [],
    })
    for (const attachment of mail.attachments ?? []) this.attach(id, attachment)
    return id
  }

  /** Stores a message that is new, or marks a known one as changed. */
  put(message: GraphRecord): void {
    this.messages.set(message.id, message)
    this.#changed(message.parentFolderId, message.id)
  }

  markRead(id: string, isRead = true): void {
    const message = this.#mustHave(id)
    message.isRead = isRead
    this.put(message)
  }

  move(id: string, folder: string): void {
    const message = this.#mustHave(id)
    this.#changed(message.parentFolderId, id)
    message.parentFolderId = this.#mustFind(folder).id
    this.put(message)
  }

  remove(id: string): void {
    this.#changed(this.#mustHave(id).parentFolderId, id)
    this.messages.delete(id)
    this.#attachments.delete(id)
  }

  attachments(messageId: string): readonly GraphAttachment[] {
    return this.#attachments.get(messageId) ?? []
  }

  attach(messageId: string, { name, contentType, content, contentId }: FakeAttachment): void {
    const bytes = content === null ? null : Buffer.from(content)
    const attachment: GraphAttachment = {
      id: newId('attachment'),
      name,
      contentType: contentType ?? null,
      size: bytes?.length ?? 0,
      isInline: contentId !== undefined,
      contentId: contentId ?? null,
      content: bytes,
    }
    this.#setAttachments(messageId, [...this.attachments(messageId), attachment])
  }

  detach(messageId: string, attachmentId: string): void {
    const kept = this.attachments(messageId).filter((attachment) => attachment.id !== attachmentId)
    this.#setAttachments(messageId, kept)
  }

  /** The draft leaves, and its copy stays in Sent Items under the same id. */
  deliver(id: string): void {
    const message = this.#mustHave(id)
    message.isDraft = false
    message.sentDateTime = withoutMilliseconds(new Date().toISOString())
    message.receivedDateTime = message.sentDateTime
    this.move(id, 'sentitems')
    this.deliveries.push(structuredClone(message))
  }

  /** The ids of the messages that changed in the folder or left it since then; with 0 all that it holds. */
  changedSince(folderId: string, version: number): string[] {
    const changes = [...(this.#changes.get(folderId) ?? [])]
    return changes
      .filter(([id, changedAt]) => changedAt > version && (version > 0 || this.isIn(folderId, id)))
      .map(([id]) => id)
  }

  isIn(folderId: string, messageId: string): boolean {
    return this.messages.get(messageId)?.parentFolderId === folderId
  }

  #setAttachments(messageId: string, attachments: GraphAttachment[]): void {
    const message = this.#mustHave(messageId)
    this.#attachments.set(messageId, attachments)
    message.hasAttachments = attachments.some((attachment) => !attachment.isInline)
    this.put(message)
  }

  #changed(folderId: string, messageId: string): void {
    const changes = this.#changes.get(folderId) ?? new Map()
    this.#changes.set(folderId, changes.set(messageId, ++this.#version))
  }

  #mustFind(folder: string): GraphFolder {
    const found = this.folder(folder)
    if (!found) throw new Error(`The fake mailbox has no folder ${folder}.`)
    return found
  }

  #mustHave(id: string): GraphRecord {
    const message = this.messages.get(id)
    if (!message) throw new Error(`The fake mailbox has no message ${id}.`)
    return message
  }
}

export function recipient(text: string): GraphRecipient {
  const [, name, address] = /^(.*?)\s*<(.+)>$/.exec(text) ?? [text, '', text]
  return { emailAddress: { name: name || address, address } }
}

function quoted({ from, sentDateTime, subject, body }: GraphRecord): GraphRecord['body'] {
  const header = `<b>From:</b> ${from?.emailAddress.name}<br><b>Sent:</b> ${sentDateTime}<br><b>Subject:</b> ${subject}`
  const content = `<html><head>\r\n<meta charset="utf-8"></head><body><hr><div id="divRplyFwdMsg">${header}</div>${body.content}</body></html>`
  return { contentType: 'html', content }
}

export function newestFirst(messages: GraphRecord[]): GraphRecord[] {
  return messages.sort((a, b) => b.receivedDateTime.localeCompare(a.receivedDateTime))
}

export function preview(body: string): string {
  return body
    .slice(0, 2000)
    .replace(/<style.*?<\/style>|<[^>]*>/gs, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 255)
}

/** The service counts whole seconds. */
export function withoutMilliseconds(time: string): string {
  return new Date(time).toISOString().replace(/\.\d+Z$/, 'Z')
}

/** Ids as the service makes them: long, and with signs that a path has to escape. */
export function newId(kind: string): string {
  return `AAkALg${kind}/${randomUUID().replaceAll('-', '')}+AAA=`
}
