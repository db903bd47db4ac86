import type { Clock } from '@tolvane/core/clock.ts'
import { type GraphRecord, wholeSeconds } from './message-record.ts'

/** What happened to a message in one folder. */
interface Event {
  readonly messageId: string
  readonly folderId: string
  readonly kind: 'arrived' | 'moved here' | 'changed' | 'left'
  readonly fields: readonly string[]
}

/** What a folder's feed says of a message. */
export interface FolderNews {
  readonly id: string
  /** What changed of a message that the reader knows. Null: it is new here, or was here and left. */
  readonly fields: readonly string[] | null
  readonly hasLeft: boolean
}

/** All that ever happened in a mailbox. */
export class MailboxLog {
  readonly #clock: Clock
  readonly #events: Event[] = []

  constructor(clock: Clock) {
    this.#clock = clock
  }

  /** How much has happened so far. */
  get version(): number {
    return this.#events.length
  }

  add(message: GraphRecord, kind: Event['kind'], fields: readonly string[] = []): void {
    message.lastModifiedDateTime = wholeSeconds(this.#clock.now())
    message.changeKey = Buffer.from(`change ${this.version}`).toString('base64')
    this.#events.push({ messageId: message.id, folderId: message.parentFolderId, kind, fields })
  }

  /** What the folder's feed tells somebody who knows the mailbox as it was then. */
  newsSince(version: number, folderId: string, hidesMovedMail: boolean): FolderNews[] {
    const events = this.#events.slice(version).filter((event) => event.folderId === folderId)
    return [...Map.groupBy(events, (event) => event.messageId)].flatMap(([id, ofMessage]) => {
      const [first] = ofMessage
      // Also mail that has come back since. The feed doesn't list it again.
      if (ofMessage.some(({ kind }) => kind === 'left')) return { id, fields: null, hasLeft: true }
      if (first?.kind === 'moved here' && hidesMovedMail) return []
      return {
        id,
        fields: first?.kind === 'changed' ? ofMessage.flatMap(({ fields }) => fields) : null,
        hasLeft: false,
      }
    })
  }
}
