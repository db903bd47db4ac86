import { randomUUID } from 'node:crypto'
import { type Clock, systemClock } from '@tolvane/core/clock.ts'
import type { GmailLabel } from '@tolvane/gmail/gmail-records.ts'
import type { FakeAttachment, FakeMail } from '../mail/fake-mail.ts'
import { type MimePart, parseMime } from './mime.ts'
import { Outbox } from './outbox.ts'

/** A message in the service's own words. */
export interface GmailRecord {
  readonly id: string
  readonly threadId: string
  readonly labelIds: ReadonlySet<string>
  /** In milliseconds. */
  readonly receivedAt: number
  readonly mime: MimePart
}

/** One entry of the mailbox's history. */
export interface Change {
  readonly id: number
  readonly kind: 'messagesAdded' | 'messagesDeleted' | 'labelsAdded' | 'labelsRemoved'
  readonly message: GmailRecord
  readonly labelIds?: readonly string[]
}

/** The folders that a mail of the fakes can lie in. Mail in the archive has none of these labels. */
const FOLDER_LABELS: Readonly<Record<string, string>> = {
  inbox: 'INBOX',
  sentitems: 'SENT',
  drafts: 'DRAFT',
  junkemail: 'SPAM',
  deleteditems: 'TRASH',
}

const SYSTEM_LABELS = [
  ...Object.values(FOLDER_LABELS),
  'UNREAD',
  'STARRED',
  'IMPORTANT',
  'CHAT',
  'CATEGORY_PERSONAL',
  'CATEGORY_SOCIAL',
  'CATEGORY_PROMOTIONS',
  'CATEGORY_UPDATES',
  'CATEGORY_FORUMS',
]

/** One user's mailbox. A test changes it as somebody would from another device. */
export class FakeMailbox {
  readonly address: string
  readonly name: string
  /** In HTML, as the user has written it in Gmail's settings. */
  signature = ''
  /** The Google account has no Gmail. */
  isMissing = false
  /** Whether a sent mail keeps the Message-ID that it came with. Nobody knows, so tests do both. */
  keepsMessageIds = false
  /** Whether a list by the label Spam or Trash has that mail without being told to include it. Nobody knows. */
  listsTrashByLabel = false
  readonly labels = new Map<string, GmailLabel>()
  readonly messages = new Map<string, GmailRecord>()
  readonly outbox = new Outbox(this)
  readonly #clock: Clock
  /** What conversations show while they are behind. */
  #listed: readonly GmailRecord[] | null = null
  #history: Change[] = []
  #historyId = 4700
  #oldestHistoryId = 0

  constructor(address: string, name: string, clock = systemClock) {
    this.address = address
    this.name = name
    this.#clock = clock
    for (const id of SYSTEM_LABELS) this.labels.set(id, { id, name: id, type: 'system' })
  }

  /** The addresses that the user can send from. New mail leaves from one that is not the mailbox's own. */
  get identities() {
    return [
      { sendAsEmail: `sales.${this.address}`, displayName: 'Sales', signature: 'The sales team', isDefault: true },
      { sendAsEmail: this.address, displayName: this.name, signature: this.signature, isPrimary: true },
    ]
  }

  /** Every delivery, in order: a mail that went out twice is here twice. */
  get deliveries(): readonly GmailRecord[] {
    return this.outbox.deliveries
  }

  get historyId(): number {
    return this.#historyId
  }

  /** A label, with its parent's whole name before its own. */
  addFolder(displayName: string, parent?: string): GmailLabel {
    const name = parent ? `${this.labels.get(parent)?.name}/${displayName}` : displayName
    const label = { id: `Label_${this.labels.size}`, name, type: 'user' }
    this.labels.set(label.id, label)
    return label
  }

  /** The messages of a folder or with a label, the newest first. */
  in(folder: string): GmailRecord[] {
    const label = folderLabel(folder)
    const isIn = ({ labelIds }: GmailRecord) =>
      label ? labelIds.has(label) : !Object.values(FOLDER_LABELS).some((other) => labelIds.has(other))
    return newestFirst([...this.messages.values()].filter(isIn))
  }

  /** Conversations are behind for some seconds after a write. They then show the mailbox as it is now. */
  fallBehind(): void {
    this.#listed = [...this.messages.values()]
  }

  catchUp(): void {
    this.#listed = null
  }

  /** The messages as conversations show them. */
  get listedByConversation(): readonly GmailRecord[] {
    return this.#listed ?? [...this.messages.values()]
  }

  /** Returns the message's id. */
  add(mail: FakeMail): string {
    const labelIds = [folderLabel(mail.folder ?? 'inbox'), mail.isRead ? null : 'UNREAD'].filter((id) => id !== null)
    const receivedAt = mail.receivedAt === undefined ? undefined : Date.parse(mail.receivedAt)
    return this.put(composed(mail, this.address), { ...mail, labelIds, receivedAt })
  }

  /** Takes a mail as it came over the wire. Returns the message's id. */
  receive(source: string | Buffer, labelIds: readonly string[] = ['INBOX', 'UNREAD']): string {
    return this.put(parseMime(Buffer.from(source)), { labelIds })
  }

  put(
    mime: MimePart,
    place: { id?: string; conversationId?: string; labelIds: readonly string[]; receivedAt?: number },
  ): string {
    const id = place.id ?? newId()
    const { conversationId: threadId = id, receivedAt = this.#clock.now().getTime() } = place
    const message = { id, threadId, labelIds: new Set(place.labelIds), receivedAt, mime }
    this.messages.set(id, message)
    this.#changed('messagesAdded', message)
    return id
  }

  markRead(id: string, isRead = true): void {
    this.label(id, isRead ? { remove: ['UNREAD'] } : { add: ['UNREAD'] })
  }

  move(id: string, folder: string): void {
    const target = folderLabel(folder)
    const others = Object.values(FOLDER_LABELS).filter((label) => label !== target)
    this.label(id, { add: target === null ? [] : [target], remove: others })
  }

  label(id: string, { add = [], remove = [] }: { add?: readonly string[]; remove?: readonly string[] }): void {
    const before = this.#mustHave(id)
    const added = add.filter((label) => !before.labelIds.has(label))
    const removed = remove.filter((label) => before.labelIds.has(label))
    const message = { ...before, labelIds: before.labelIds.union(new Set(added)).difference(new Set(removed)) }
    this.messages.set(id, message)
    if (added.length > 0) this.#changed('labelsAdded', message, added)
    if (removed.length > 0) this.#changed('labelsRemoved', message, removed)
  }

  remove(id: string): void {
    const message = this.#mustHave(id)
    this.messages.delete(id)
    this.#changed('messagesDeleted', message)
  }

  /** Null when the history no longer goes back that far. */
  changesSince(historyId: number): Change[] | null {
    return historyId < this.#oldestHistoryId ? null : this.#history.filter((change) => change.id > historyId)
  }

  /** The service forgets what happened so far, as it does after a week or so. */
  forgetHistory(): void {
    this.#oldestHistoryId = ++this.#historyId
    this.#history = []
  }

  #changed(kind: Change['kind'], message: GmailRecord, labelIds?: readonly string[]): void {
    this.#history.push({ id: ++this.#historyId, kind, message, labelIds })
  }

  #mustHave(id: string): GmailRecord {
    const message = this.messages.get(id)
    if (!message) throw new Error(`The fake mailbox has no message ${id}.`)
    return message
  }
}

/** Of mail from the same moment, what was put there last comes first. */
export function newestFirst(messages: readonly GmailRecord[]): GmailRecord[] {
  return messages.toReversed().sort((a, b) => b.receivedAt - a.receivedAt)
}

/** Null for the archive. */
function folderLabel(folder: string): string | null {
  return folder === 'archive' ? null : (FOLDER_LABELS[folder] ?? folder)
}

function composed(mail: FakeMail, address: string): MimePart {
  const [type, words] = mail.text === undefined ? ['html', mail.html ?? '<p>Hello.</p>'] : ['plain', mail.text]
  const text = part(`text/${type}`, words)
  const files = (mail.attachments ?? []).map(attached)
  const root = files.length === 0 ? text : { ...part('multipart/mixed', ''), parts: [text, ...files] }
  const headers = {
    From: mail.from ?? 'Bea Ortega <bea@elsewhere.example>',
    To: (mail.to ?? [address]).join(', '),
    Cc: mail.cc?.join(', '),
    'Reply-To': mail.replyTo?.join(', '),
    Subject: mail.subject ?? 'Hello',
    'Message-ID': mail.internetMessageId ?? `<${randomUUID()}@elsewhere.example>`,
  }
  const given = Object.entries(headers).flatMap(([name, value]) => (value ? [{ name, value }] : []))
  return { ...root, headers: [...given, ...root.headers] }
}

function attached({ name, contentType = 'application/octet-stream', content, contentId }: FakeAttachment): MimePart {
  const file = part(contentType, content ?? '')
  const disposition = {
    name: 'Content-Disposition',
    value: `${contentId ? 'inline' : 'attachment'}; filename="${name}"`,
  }
  const ids = contentId ? [{ name: 'Content-ID', value: contentId }] : []
  return { ...file, filename: name, headers: [...file.headers, disposition, ...ids] }
}

function part(mimeType: string, content: string | Uint8Array): MimePart {
  const headers = [{ name: 'Content-Type', value: mimeType }]
  return { mimeType, filename: '', headers, content: Buffer.from(content as string), parts: [] }
}

const newId = () => randomUUID().replaceAll('-', '').slice(16)
