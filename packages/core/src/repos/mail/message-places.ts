import { randomUUIDv7 } from 'node:crypto'
import type { Prepare } from '../../db/prepared-once.ts'
import type { MessageInput } from '../../mail-source.ts'

/** A provider's message and its place in the store. */
export interface PlacedMessage {
  readonly message: MessageInput
  readonly messageId: string
  /** The thread that holds the message. The provider may since have put it into another conversation. */
  readonly threadId: string
  /** It says something that no agent has read: it is new mail from somebody else, or its attachments' text came late. */
  readonly isNews: boolean
}

interface KnownMessage {
  readonly id: string
  readonly thread_id: string
  readonly attachment_text: string | null
}

/**
 * Finds out for one batch which messages the store knows already and which thread each belongs to. New ids begin with the
 * time, so that what comes together lies together in the indexes: random ones double what each batch writes to the disk.
 */
export class MessagePlaces {
  readonly #prepare: Prepare
  /** Those of this batch, which are not in the store yet. */
  readonly #placed = new Map<string, KnownMessage>()

  constructor(prepare: Prepare) {
    this.#prepare = prepare
  }

  /** The thread is in the store afterwards, the message need not be. */
  place(message: MessageInput): PlacedMessage {
    const known = this.#known(message)
    const threadId = known?.thread_id ?? this.#threadOfConversation(message)
    const messageId = known?.id ?? (message.providerMessageId === undefined ? message.id : randomUUIDv7())
    const attachmentText = message.attachmentText ?? known?.attachment_text ?? null
    this.#writeThread(threadId, message)
    for (const key of [idKey(message), sameMailKey(message)]) {
      this.#placed.set(key, { id: messageId, thread_id: threadId, attachment_text: attachmentText })
    }
    const isNews = !message.isFromMe && (!known || attachmentText !== known.attachment_text)
    return { message, messageId, threadId, isNews }
  }

  #known(message: MessageInput): KnownMessage | undefined {
    const byId = this.#placed.get(idKey(message)) ?? this.#storedById(message)
    if (byId || message.providerMessageId === undefined || message.internetMessageId === undefined) return byId
    return this.#placed.get(sameMailKey(message)) ?? this.#storedUnderEarlierId(message)
  }

  #storedById({ id, providerMessageId, accountId }: MessageInput): KnownMessage | undefined {
    if (providerMessageId === undefined) {
      return this.#prepare<KnownMessage>('SELECT id, thread_id, attachment_text FROM message WHERE id = ?').get(id)
    }
    const byIdentity = this.#prepare<KnownMessage>(`
      SELECT message.id, message.thread_id, message.attachment_text
        FROM provider_message_identity AS identity JOIN message ON message.id = identity.message_id
       WHERE identity.account_id = ? AND identity.remote_id = ?
    `)
    return byIdentity.get(accountId, providerMessageId)
  }

  /**
   * A provider may give a message a new id. The Message-ID alone doesn't prove that it is the same mail: everybody who
   * got the mail knows it, and could so put another text under the first sender's name.
   */
  #storedUnderEarlierId({ accountId, receivedAt, internetMessageId, from }: MessageInput): KnownMessage | undefined {
    const sameMail = this.#prepare<KnownMessage>(`
      SELECT id, thread_id, attachment_text
        FROM message
       WHERE account_id = ? AND received_at = ? AND internet_message_id = ? AND lower(from_address) IS lower(?)
       ORDER BY rowid DESC
       LIMIT 1
    `)
    return sameMail.get(accountId, receivedAt, internetMessageId, from?.address ?? null)
  }

  #threadOfConversation({ accountId, providerThreadId, threadId }: MessageInput): string {
    if (providerThreadId === undefined) return threadId
    const thread = this.#prepare<{ thread_id: string }>(
      'SELECT thread_id FROM provider_thread_identity WHERE account_id = ? AND remote_id = ?',
    )
    return thread.get(accountId, providerThreadId)?.thread_id ?? randomUUIDv7()
  }

  #writeThread(threadId: string, message: MessageInput): void {
    const writeThread = this.#prepare(`
      INSERT INTO thread (id, account_id, subject, last_message_at)
      VALUES (?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE
         SET subject = coalesce(excluded.subject, subject),
             last_message_at = max(coalesce(last_message_at, ''), excluded.last_message_at)
    `)
    writeThread.run(threadId, message.accountId, message.subject ?? null, message.receivedAt)
    // A conversation keeps the thread that it has. One that has none gets the thread of its first message.
    const writeIdentity = this.#prepare(`
      INSERT INTO provider_thread_identity (thread_id, account_id, remote_id)
      VALUES (?, ?, ?)
      ON CONFLICT (account_id, remote_id) DO NOTHING
      ON CONFLICT (thread_id, account_id) DO UPDATE SET remote_id = excluded.remote_id
    `)
    writeIdentity.run(threadId, message.accountId, message.providerThreadId ?? message.threadId)
  }
}

function idKey({ accountId, providerMessageId, id }: MessageInput): string {
  return JSON.stringify(providerMessageId === undefined ? [id] : [accountId, providerMessageId])
}

function sameMailKey({ accountId, receivedAt, internetMessageId, from }: MessageInput): string {
  return JSON.stringify([accountId, receivedAt, internetMessageId, from?.address?.toLowerCase()])
}
