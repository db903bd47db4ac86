import { randomUUID } from 'node:crypto'
import { Refusal } from '../loopback-service.ts'
import type { FakeMailbox, GmailRecord } from './fake-mailbox.ts'
import { headerOf, type MimePart } from './mime.ts'

/** How mail leaves a mailbox: as a draft that is sent. Each change of a draft gives its message a new id. */
export class Outbox {
  /** Every delivery, in order: a mail that went out twice is here twice. */
  readonly deliveries: GmailRecord[] = []
  readonly #mailbox: FakeMailbox
  /** The message of each draft. */
  readonly #drafts = new Map<string, string>()

  constructor(mailbox: FakeMailbox) {
    this.#mailbox = mailbox
  }

  /** Null when it was sent or deleted. */
  draft(id: string): GmailRecord | null {
    return this.#mailbox.messages.get(this.#drafts.get(id) ?? '') ?? null
  }

  get draftIds(): string[] {
    return [...this.#drafts.keys()].filter((id) => this.draft(id))
  }

  /** Makes the draft, or puts this mail in its place. */
  write(id: string | null, mail: MimePart, threadId?: string): string {
    const draftId = id ?? `r-${randomUUID()}`
    const replaced = this.draft(draftId)
    if (replaced) this.#mailbox.remove(replaced.id)
    const conversationId = replaced?.threadId ?? this.#joinedThread(mail, threadId)
    this.#drafts.set(draftId, this.#mailbox.put(mail, { labelIds: ['DRAFT'], conversationId }))
    return draftId
  }

  /** The mail leaves, and a copy of it stays under Sent. One to the user's own address arrives as the same message. */
  send(id: string): GmailRecord {
    const draft = this.draft(id)
    if (!draft) throw new Refusal(404, 'notFound', 'Requested entity was not found.')
    const { mime, threadId } = draft
    const to = ['To', 'Cc', 'Bcc'].map((name) => headerOf(mime.headers, name)).join()
    if (to === ',,') throw new Refusal(400, 'invalidArgument', 'Recipient address required')
    this.#drafts.delete(id)
    this.#mailbox.remove(draft.id)
    const labelIds = to.includes(this.#mailbox.address) ? ['SENT', 'INBOX', 'UNREAD'] : ['SENT']
    const sentId = this.#mailbox.put(this.#stamped(mime), { labelIds, conversationId: threadId })
    const sent = this.#mailbox.messages.get(sentId) as GmailRecord // just put there
    this.deliveries.push(sent)
    return sent
  }

  /** Without a sender's address Gmail takes the one that the user has chosen for new mail. */
  #stamped(mail: MimePart): MimePart {
    const { identities, keepsMessageIds } = this.#mailbox
    const byDefault = identities.find(({ isDefault }) => isDefault)
    const given = { From: headerOf(mail.headers, 'From'), 'Message-ID': headerOf(mail.headers, 'Message-ID') }
    const headers = {
      From: given.From || `${byDefault?.displayName} <${byDefault?.sendAsEmail}>`,
      'Message-ID': (keepsMessageIds && given['Message-ID']) || `<${randomUUID()}@mail.gmail.com>`,
    }
    const others = mail.headers.filter(({ name }) => !(name in headers))
    return { ...mail, headers: [...Object.entries(headers).map(([name, value]) => ({ name, value })), ...others] }
  }

  /** Its id alone brings no mail into a thread: the mail also has to answer one of it, under the same subject. */
  #joinedThread(mail: MimePart, threadId: string | undefined): string | undefined {
    if (threadId === undefined) return undefined
    const thread = [...this.#mailbox.messages.values()].filter((message) => message.threadId === threadId)
    if (thread.length === 0) throw new Refusal(404, 'notFound', 'Requested entity was not found.')
    const answered = headerOf(mail.headers, 'In-Reply-To')
    const isAnswer = thread.some(
      ({ mime: { headers } }) =>
        headerOf(headers, 'Message-ID') === answered && bare(headerOf(headers, 'Subject')) === bare(subjectOf(mail)),
    )
    return isAnswer ? threadId : undefined
  }
}

const subjectOf = ({ headers }: MimePart) => headerOf(headers, 'Subject')
const bare = (subject: string) => subject.replace(/^((re|fwd?):\s*)+/i, '')
