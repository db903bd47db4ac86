import type { MessageInput, SyncContext } from '@tolvane/core/mail-source.ts'
import type { GraphClient } from './graph-client.ts'
import type { GraphMessage } from './graph-records.ts'
import { ifThere, messagePath } from './graph-requests.ts'
import type { IsKept } from './kept-folders.ts'
import { type MessageReader, PREFER_HTML_BODY } from './message-reader.ts'

/** Messages as they stand now, for whoever knows no more than that something has happened to them. */
export class CurrentMessages {
  readonly #client: GraphClient
  readonly #reader: MessageReader
  readonly #isKept: IsKept
  readonly #context: SyncContext

  constructor(client: GraphClient, reader: MessageReader, isKept: IsKept, context: SyncContext) {
    this.#client = client
    this.#reader = reader
    this.#isKept = isKept
    this.#context = context
  }

  /** "gone" is also what lies in Deleted Items or Junk, and "unreadable" what Outlook won't give now. */
  async read(id: string): Promise<MessageInput | 'gone' | 'unreadable'> {
    const { requests } = this.#reader
    const message = await requests.answer(id, this.#kept(id))
    if (message === null) return 'unreadable'
    if (message !== 'gone') return this.#reader.messageInput(message, this.#context)
    requests.givenUp.delete(id)
    return 'gone'
  }

  async #kept(id: string): Promise<GraphMessage | 'gone'> {
    const path = `${messagePath(id)}?$select=${this.#reader.selectFor(id, this.#context)}`
    const message = await ifThere(this.#client.getOnce<GraphMessage>(path, { Prefer: PREFER_HTML_BODY }))
    return message?.parentFolderId && (await this.#isKept(message.parentFolderId)) ? message : 'gone'
  }
}
