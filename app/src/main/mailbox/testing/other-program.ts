import type { FakeMailbox as GmailMailbox } from '@tolvane/testkit/gmail/fake-mailbox.ts'
import { BOTH_WAYS, FakeMailbox as GraphMailbox } from '@tolvane/testkit/graph/fake-mailbox.ts'
import type { Random } from '@tolvane/testkit/mail/random.ts'

const GMAIL_PLACES: Readonly<Record<string, string>> = { inbox: 'INBOX', deleteditems: 'TRASH', junkemail: 'SPAM' }

/** Another program that works with the same mailbox, and the people who write to it. */
export class OtherProgram {
  readonly #mailbox: GraphMailbox | GmailMailbox
  readonly #random: Random
  /** Those that the user has made. */
  #folders: string[] = []
  #mails = 0

  /** `way` is how the provider behaves where nobody knows. */
  constructor(mailbox: GraphMailbox | GmailMailbox, random: Random, way: number) {
    this.#mailbox = mailbox
    this.#random = random
    if (mailbox instanceof GraphMailbox) Object.assign(mailbox.habits, BOTH_WAYS[way])
    else Object.assign(mailbox, { keepsMessageIds: way === 1, listsTrashByLabel: way === 1 })
  }

  changeThings(): void {
    for (let change = 0; change < 4; change++) this.#changeSomething()
  }

  #changeSomething(): void {
    const random = this.#random
    if (this.#mailbox.messages.size === 0) this.#receive()
    const id = random.pick([...this.#mailbox.messages.keys()])
    const change = random.pick([
      () => this.#receive(),
      () => this.#receive(),
      () => this.#mailbox.markRead(id, random.chance(70)),
      () => this.#file(id, random.pick(['inbox', 'archive', ...this.#folders])),
      () => this.#file(id, random.pick(['deleteditems', 'deleteditems', 'junkemail'])),
      () => this.#mailbox.remove(id),
      () => this.#copy(id),
      () => this.#changeFolders(),
    ])
    change()
  }

  /** A new mail or an answer, of the user or to the user, whose rules may put it into a folder at once. */
  #receive(): void {
    const conversationId = `conversation-${this.#random.chance(50) ? this.#mails : this.#random.below(this.#mails + 1)}`
    const folder = this.#random.pick(['inbox', 'inbox', 'inbox', 'sentitems', 'junkemail', ...this.#folders])
    this.#mailbox.add({ id: `message-${this.#mails++}`, conversationId, folder })
  }

  #file(id: string, folder: string): void {
    if (this.#mailbox instanceof GraphMailbox) {
      this.#mailbox.move(id, folder)
      return
    }
    const label = folder === 'archive' ? [] : [GMAIL_PLACES[folder] ?? folder]
    this.#mailbox.label(id, {
      add: label,
      remove: Object.values(GMAIL_PLACES).filter((place) => !label.includes(place)),
    })
  }

  /** In Gmail a mail can't lie in two places: it has two labels. */
  #copy(id: string): void {
    const folder = this.#random.pick(['archive', ...this.#folders])
    if (this.#mailbox instanceof GraphMailbox) this.#mailbox.copy(id, folder)
    else if (folder !== 'archive') this.#mailbox.label(id, { add: [folder] })
  }

  #changeFolders(): void {
    if (this.#folders.length < 3 || this.#random.chance(30)) {
      this.#folders.push(this.#mailbox.addFolder(`Projects ${this.#mails}`).id)
      return
    }
    const id = this.#random.pick(this.#folders)
    this.#folders = this.#folders.filter((other) => other !== id)
    if (this.#mailbox instanceof GraphMailbox) this.#mailbox.deleteFolder(id)
    else {
      for (const message of this.#mailbox.in(id)) this.#mailbox.label(message.id, { remove: [id] })
      this.#mailbox.labels.delete(id)
    }
  }
}
