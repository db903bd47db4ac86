import { randomUUID } from 'node:crypto'
import type { Clock } from '@tolvane/core/clock.ts'
import type { FakeAttachment, FakeMail } from '../mail/fake-mail.ts'
import { MailboxLog } from './mailbox-log.ts'
import { type GraphRecord, messageRecord, newId, preview, recipient, wholeSeconds } from './message-record.ts'

export interface GraphFolder {
  readonly id: string
  displayName: string
  parentFolderId: string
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

/** What Outlook is said to do by some and not by others. The application has to bear both. */
export interface DisputedHabits {
  /** A folder's feed doesn't tell of mail that was moved there. */
  hidesMovedMail: boolean
  /** The other program gives mail another id when it moves it. */
  renamesMovedMail: boolean
  /** The copy under Sent Items has an id of its own, and comes some time after the answer to the send. */
  filesSentMailLater: boolean
  /** Mail under Sent Items that is sent by its id is delivered once more. */
  sendsSentMailAgain: boolean
  /** Mail that was deleted for good can still be read by its id, out of a folder that nobody sees. */
  keepsDeletedMail: boolean
  /** For a folder that is gone there is an error of its own. */
  namesMissingFolders: boolean
  /** A message that is marked read or unread keeps its etag. */
  keepsEtagOfMarks: boolean
}

/** For tests that run both ways: `describe.each(BOTH_WAYS)`. */
export const BOTH_WAYS: readonly DisputedHabits[] = [false, true].map((isSo) => ({
  hidesMovedMail: isSo,
  renamesMovedMail: isSo,
  filesSentMailLater: isSo,
  sendsSentMailAgain: isSo,
  keepsDeletedMail: isSo,
  namesMissingFolders: isSo,
  keepsEtagOfMarks: isSo,
}))

const WELL_KNOWN = {
  inbox: 'Inbox',
  sentitems: 'Sent Items',
  archive: 'Archive',
  drafts: 'Drafts',
  deleteditems: 'Deleted Items',
  junkemail: 'Junk Email',
  outbox: 'Outbox',
}

/** What the last server on its way puts above a mail, and only there. */
const DELIVERED = [{ name: 'Return-Path', value: 'sender@elsewhere.example' }]

/** How long a sent mail takes until it is under Sent Items, if it isn't there at once. */
const FILING_MS = 20_000

/** One user's mailbox. A test changes it as somebody would from another device. */
export class FakeMailbox {
  readonly address: string
  readonly name: string
  readonly homeAccountId = `${randomUUID()}.${randomUUID()}`
  readonly habits: DisputedHabits = { ...(BOTH_WAYS[0] as DisputedHabits) }
  /** All that the user sees. */
  readonly folders = new Map<string, GraphFolder>()
  /** From well-known name to folder id. Delete one for a mailbox without that folder. */
  readonly wellKnown = new Map<string, string>()
  readonly messages = new Map<string, GraphRecord>()
  /** Messages whose text Outlook can't give any more, nor any page that they stand on, and the status that it answers with. */
  readonly damaged = new Map<string, number>()
  readonly log: MailboxLog
  /** Every delivery, in order: a mail that went out twice is here twice. */
  readonly deliveries: GraphRecord[] = []
  /** The body of a draft that answers or forwards this original. */
  quote: (original: GraphRecord) => GraphRecord['body'] = quoted
  readonly #clock: Clock
  readonly #attachments = new Map<string, GraphAttachment[]>()
  readonly #deletedForGood = new Map<string, GraphRecord>()
  /** What lists by conversation show while they are behind. */
  #listed: readonly GraphRecord[] | null = null
  /** What left and isn't under Sent Items yet. */
  #unfiled: { readonly message: GraphRecord; readonly due: number }[] = []

  constructor(address: string, name: string, clock: Clock) {
    this.address = address
    this.name = name
    this.#clock = clock
    this.log = new MailboxLog(clock)
    this.wellKnown.set('msgfolderroot', newId('root'))
    for (const [role, displayName] of Object.entries(WELL_KNOWN)) {
      this.wellKnown.set(role, this.addFolder(displayName).id)
    }
  }

  addFolder(displayName: string, parent = 'msgfolderroot'): GraphFolder {
    const folder = { id: newId('folder'), displayName, parentFolderId: this.#idOf(parent) }
    this.folders.set(folder.id, folder)
    return folder
  }

  folder(idOrName: string): GraphFolder | undefined {
    return this.folders.get(this.#idOf(idOrName))
  }

  /** As the user deletes one: it then lies under Deleted Items with all that is in it. */
  deleteFolder(idOrName: string): void {
    this.#mustFind(idOrName).parentFolderId = this.#idOf('deleteditems')
  }

  /** The messages of a folder, the newest first. */
  in(idOrName: string): GraphRecord[] {
    const folderId = this.#mustFind(idOrName).id
    return newestFirst([...this.messages.values()].filter((message) => message.parentFolderId === folderId))
  }

  /** Lists by conversation are behind for some seconds after a write. They then show the mailbox as it is now. */
  fallBehind(): void {
    this.#listed = [...this.messages.values()].map((message) => ({ ...message }))
  }

  catchUp(): void {
    this.#listed = null
  }

  /** The messages as lists by conversation show them. */
  get listedByConversation(): readonly GraphRecord[] {
    return this.#listed ?? [...this.messages.values()]
  }

  /** Returns the message's id. */
  add(mail: FakeMail): string {
    const body = mail.text === undefined ? (mail.html ?? '<p>Hello.</p>') : mail.text
    const message = messageRecord({
      id: mail.id ?? newId('message'),
      conversationId: mail.conversationId ?? newId('conversation'),
      internetMessageId: mail.internetMessageId ?? `<${randomUUID()}@elsewhere.example>`,
      parentFolderId: this.#mustFind(mail.folder ?? 'inbox').id,
      subject: mail.subject ?? 'Hello',
      bodyPreview: preview(body),
      body: { contentType: mail.text === undefined ? 'html' : 'text', content: body },
      from: recipient(mail.from ?? 'Bea Ortega <bea@elsewhere.example>'),
      toRecipients: (mail.to ?? [this.address]).map(recipient),
      ccRecipients: (mail.cc ?? []).map(recipient),
      replyTo: (mail.replyTo ?? []).map(recipient),
      receivedDateTime: wholeSeconds(mail.receivedAt ?? this.#clock.now()),
      isRead: mail.isRead ?? false,
      isDraft: mail.folder === 'drafts',
      internetMessageHeaders: ['drafts', 'sentitems'].includes(mail.folder ?? '') ? [] : DELIVERED,
    })
    this.put(message)
    for (const attachment of mail.attachments ?? []) this.attach(message.id, attachment)
    return message.id
  }

  /** Stores a new message. */
  put(message: GraphRecord, kind: 'arrived' | 'moved here' = 'arrived'): void {
    this.messages.set(message.id, message)
    this.log.add(message, kind)
  }

  change(id: string, fields: Partial<GraphRecord>): void {
    this.log.add(Object.assign(this.#mustHave(id), fields), 'changed', Object.keys(fields))
  }

  markRead(id: string, isRead = true): void {
    const message = this.#mustHave(id)
    const { changeKey } = message
    this.change(id, { isRead })
    if (this.habits.keepsEtagOfMarks) message.changeKey = changeKey
  }

  /** Returns the message's id, which may be another one from now on. */
  move(id: string, folder: string): string {
    return this.refile(id, folder, this.habits.renamesMovedMail ? newId('message') : id)
  }

  /** Moves a message as the service itself does. */
  refile(id: string, folder: string, newName = id): string {
    const message = this.#mustHave(id)
    const parentFolderId = this.#mustFind(folder).id
    this.log.add(message, 'left')
    if (newName === id) {
      message.parentFolderId = parentFolderId
      this.put(message, 'moved here')
    } else {
      this.messages.delete(id)
      this.#attachments.set(newName, [...this.attachments(id)])
      this.put({ ...message, id: newName, parentFolderId }, 'moved here')
    }
    return newName
  }

  /** Returns the copy's id. */
  copy(id: string, folder: string): string {
    const copy = { ...this.#mustHave(id), id: newId('message'), parentFolderId: this.#mustFind(folder).id }
    this.put(copy)
    this.#attachments.set(copy.id, [...this.attachments(id)])
    return copy.id
  }

  /** For good, out of Deleted Items or past it. */
  remove(id: string): void {
    const message = this.#mustHave(id)
    this.log.add(message, 'left')
    this.messages.delete(id)
    this.#attachments.delete(id)
    if (this.habits.keepsDeletedMail) this.#deletedForGood.set(id, { ...message, parentFolderId: newId('deletions') })
  }

  /** Also what was deleted for good, as long as it can be read. */
  byId(id: string): GraphRecord | undefined {
    return this.messages.get(id) ?? this.#deletedForGood.get(id)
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

  /** The mail leaves. Its copy goes to Sent Items, without its headers. */
  deliver(id: string): void {
    const sentAt = wholeSeconds(this.#clock.now())
    const draft = this.#mustHave(id)
    this.change(id, { isDraft: false, sentDateTime: sentAt, receivedDateTime: sentAt, internetMessageHeaders: [] })
    this.deliveries.push(structuredClone(draft))
    if (this.habits.filesSentMailLater) {
      this.log.add(draft, 'left')
      this.messages.delete(id)
      this.#unfiled.push({ message: draft, due: this.#clock.now().getTime() + FILING_MS })
    } else this.refile(id, 'sentitems')
    this.#receiveOwn(draft)
  }

  /** Sent mail whose time has come is now under Sent Items. */
  fileSentMail(): void {
    const isDue = ({ due }: { readonly due: number }) => due <= this.#clock.now().getTime()
    const due = this.#unfiled.filter(isDue)
    this.#unfiled = this.#unfiled.filter((each) => !isDue(each))
    for (const { message } of due) {
      const copy = { ...message, id: newId('message'), parentFolderId: this.#idOf('sentitems') }
      this.#attachments.set(copy.id, [...this.attachments(message.id)])
      this.put(copy)
    }
  }

  /** Mail that the user sent to themselves arrives as well. */
  #receiveOwn(sent: GraphRecord): void {
    const to = [...sent.toRecipients, ...sent.ccRecipients, ...sent.bccRecipients]
    if (!to.some(({ emailAddress }) => emailAddress.address?.toLowerCase() === this.address.toLowerCase())) return
    const received = { ...sent, id: newId('message'), parentFolderId: this.#idOf('inbox'), isRead: false }
    received.internetMessageHeaders = DELIVERED
    this.#attachments.set(received.id, [...this.attachments(sent.id)])
    this.put({ ...received, singleValueExtendedProperties: [] })
  }

  #setAttachments(messageId: string, attachments: GraphAttachment[]): void {
    this.#attachments.set(messageId, attachments)
    this.change(messageId, { hasAttachments: attachments.some((attachment) => !attachment.isInline) })
  }

  #idOf(folder: string): string {
    return this.wellKnown.get(folder.toLowerCase()) ?? folder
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

function quoted({ from, sentDateTime, subject, body }: GraphRecord): GraphRecord['body'] {
  const header = `<b>From:</b> ${from?.emailAddress.name}<br><b>Sent:</b> ${sentDateTime}<br><b>Subject:</b> ${subject}`
  const content = `<html><head>\r\n<meta charset="utf-8"></head><body><hr><div id="divRplyFwdMsg">${header}</div>${body.content}</body></html>`
  return { contentType: 'html', content }
}

export function newestFirst(messages: GraphRecord[]): GraphRecord[] {
  return messages.sort((a, b) => b.receivedDateTime.localeCompare(a.receivedDateTime))
}
