import { isAlike } from '@tolvane/core/conversation-changes.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import type {
  MailProvider,
  MailSource,
  ProviderConversationSnapshot,
  ProviderMessageState,
} from '@tolvane/core/mail-source.ts'
import { MailRechecks } from '@tolvane/core/repos/mail/mail-rechecks.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { isRestored } from './conversation-actions.ts'

/** A source that can tell how a conversation stands. */
export type ReadableSource = MailSource & Required<Pick<MailSource, 'fetchConversation'>>

export function canRead(source: MailSource): source is ReadableSource {
  return source.fetchConversation !== undefined
}

/** The conversations of the mirror while they are brought to what the provider says. */
export class MirroredConversations {
  readonly #db: Db
  readonly #mailbox: MailboxRepo
  /** The end of each conversation's queue. */
  readonly #lastWork = new Map<string, Promise<unknown>>()

  constructor(db: Db) {
    this.#db = db
    this.#mailbox = new MailboxRepo(db)
  }

  /** Begins when all earlier work on the conversation has ended, whether well or not. */
  async withLock<Result>(threadId: string, work: () => Promise<Result>): Promise<Result> {
    const result = (this.#lastWork.get(threadId) ?? Promise.resolve()).then(work)
    const end = result.catch(() => {})
    this.#lastWork.set(threadId, end)
    await end
    if (this.#lastWork.get(threadId) === end) this.#lastWork.delete(threadId)
    return result
  }

  /** Asks the provider how the conversation stands, and shows that. */
  refresh(source: ReadableSource, known: ProviderConversationSnapshot): Promise<ProviderConversationSnapshot> {
    return this.withLock(known.threadId, async () => {
      const current = await source.fetchConversation(known)
      this.show(current, source.provider)
      return current
    })
  }

  /**
   * Gives the mirror's messages the state that the provider told. One that the provider no longer lists stays as it is
   * and counts as read, or it would keep the mailbox from ever being changed. One that the mirror doesn't hold is left to
   * the sync: it is new, or it lies in a folder that is not watched.
   *
   * `before` is what the provider listed before a change. Its lists can be some seconds behind what the sync has read, and the
   * sync won't read that again by itself. So the next pass asks for messages that the mirror knew otherwise.
   */
  show(
    { threadId, accountId, messages }: ProviderConversationSnapshot,
    provider: MailProvider,
    before?: ProviderConversationSnapshot,
  ): void {
    const format = provider === 'google' ? 'gmail' : 'rest-immutable'
    this.#db.transaction(() => {
      for (const known of this.#mailbox.conversation(threadId)?.messages ?? []) {
        const { messageId } = known
        // Under another id it may be a copy of the same mail, unless the ids themselves were of a kind that changed.
        const isSame = this.#mailbox.hasLastingId(messageId)
          ? (message: ProviderMessageState) => message.remoteId === known.remoteId
          : (message: ProviderMessageState) => message.messageId === messageId
        const now = messages.find(isSame) ?? known
        const isDoubtful = before && !isRestored(before, known) && !isAlike(now, known)
        if (isDoubtful) new MailRechecks(this.#db).add(accountId, [now.remoteId])
        this.#mailbox.setMessageRead(messageId, now.isRead)
        this.#mailbox.replaceMessageLocations(messageId, accountId, now.locations)
        this.#mailbox.setCurrentRemoteMessageId(messageId, accountId, now.remoteId, format)
      }
    })()
  }
}
