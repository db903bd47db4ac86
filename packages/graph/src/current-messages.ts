import { isUnanswered } from '@tolvane/core/file-requests.ts'
import type { MessageInput, SyncContext } from '@tolvane/core/mail-source.ts'
import type { GraphClient } from './graph-client.ts'
import { GraphError } from './graph-error.ts'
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

  /** "gone" is also what lies in Deleted Items or Junk, and "unreadable" what has failed before. */
  async read(id: string): Promise<MessageInput | 'gone' | 'unreadable'> {
    const path = `${messagePath(id)}?$select=${this.#reader.selectFor(id, this.#context)}`
    const request = this.#client.get<GraphMessage>(path, { Prefer: PREFER_HTML_BODY })
    const answer = await this.#reader.requests.answer(
      id,
      ifThere(request).then((message) => ({ message })),
      // A damaged mail is refused for good.
      (error) => error instanceof GraphError || isUnanswered(error),
    )
    if (!answer) return 'unreadable'
    const { message } = answer
    if (!message?.parentFolderId || !(await this.#isKept(message.parentFolderId))) return 'gone'
    return this.#reader.messageInput(message, this.#context)
  }
}
