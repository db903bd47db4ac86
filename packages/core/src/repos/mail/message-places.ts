import { randomUUIDv7 } from 'node:crypto'
import type { Prepare } from '../../db/prepared-once.ts'
import type { MessageInput } from '../../mail-source.ts'
import { reviewHorizon } from './mail.ts'

/** A provider's message and its place in the store. */
export interface PlacedMessage {
  readonly message: MessageInput
  readonly messageId: string
  /** The thread that holds the message. The provider may since have put it into another conversation. */
  readonly threadId: string
  /** It says something that no agent has read: it is new mail from somebody else, or its text or its attachments' came late. */
  readonly isNews: boolean
}

interface KnownMessage {
  readonly id: string
  readonly thread_id: string
  readonly has_text: number
  readonly attachment_text: string | null
}

/** Of a text's length the engine knows without reading the text, which would take most of the time. */
const KNOWN = `message.id, message.thread_id, coalesce(octet_length(body_text), 0) > 0 AS has_text, attachment_text`

/** A mail can lie in the mailbox several times: one to oneself, one copied to another folder. */
interface StoredCopy extends KnownMessage {
  /** The message has left the mailbox, or its id was of the kind that changed with each move. */
  readonly has_lost_id: number
  readonly is_from_me: number
}

interface PlacedCopy {
  readonly messageId: string
  readonly isFromMe: boolean
}

/** Providers tell of new mail in any order. By more than that, a mail is an old one. */
const OUT_OF_ORDER_MS = 24 * 60 * 60 * 1000

/**
 * Finds out for one batch which messages the store knows already and which thread each belongs to. New ids begin with the
 * time, so that what comes together lies together in the indexes: random ones double what each batch writes to the disk.
 */
export class MessagePlaces {
  readonly #prepare: Prepare
  readonly #isSought: boolean
  /** Those of this batch, which are not in the store yet. */
  readonly #placed = new Map<string, KnownMessage>()
  /** The same by the mail that they are copies of. */
  readonly #placedCopies = new Map<string, PlacedCopy[]>()

  constructor(prepare: Prepare, isSought: boolean) {
    this.#prepare = prepare
    this.#isSought = isSought
  }

  /** The thread is in the store afterwards, the message need not be. */
  place(message: MessageInput): PlacedMessage {
    const byId = this.#placed.get(idKey(message)) ?? this.#storedById(message)
    const placedCopies = this.#placedCopies.get(copyKey(message)) ?? []
    const isPlaced = ({ id }: StoredCopy) => placedCopies.some(({ messageId }) => messageId === id)
    const copies = byId ? [] : this.#storedCopies(message).filter((copy) => !isPlaced(copy))
    const known = byId ?? copies.find((copy) => copy.has_lost_id === 1)

    const threadId = known?.thread_id ?? this.#threadOfConversation(message)
    const messageId = known?.id ?? (message.providerMessageId === undefined ? message.id : randomUUIDv7())
    const attachmentText = message.attachmentText ?? known?.attachment_text ?? null
    this.#writeThread(threadId, messageId, message)
    const hasText = message.bodyText || known?.has_text ? 1 : 0
    const placed = { id: messageId, thread_id: threadId, has_text: hasText, attachment_text: attachmentText }
    this.#placed.set(idKey(message), placed)
    this.#placedCopies.set(copyKey(message), [...placedCopies, { messageId, isFromMe: message.isFromMe }])

    // One under Sent passes for the user's own, also where somebody else has written it.
    const isTold = copies.some((copy) => copy.is_from_me === 0) || placedCopies.some(({ isFromMe }) => !isFromMe)
    const saysMore = known ? hasText !== known.has_text : !isTold // a gateway may have kept the text back
    const isNews =
      !message.isFromMe &&
      ((known && attachmentText !== known.attachment_text) || (saysMore && !this.#isOld(threadId, message)))
    return { message, messageId, threadId, isNews }
  }

  #storedById({ id, providerMessageId, accountId }: MessageInput): KnownMessage | undefined {
    if (providerMessageId === undefined) {
      return this.#prepare<KnownMessage>(`SELECT ${KNOWN} FROM message WHERE id = ?`).get(id)
    }
    const byIdentity = this.#prepare<KnownMessage>(`
      SELECT ${KNOWN}
        FROM provider_message_identity AS identity JOIN message ON message.id = identity.message_id
       WHERE identity.account_id = ? AND identity.remote_id = ? AND identity.is_current = 1
    `)
    return byIdentity.get(accountId, providerMessageId)
  }

  /**
   * A provider may give a message a new id. The Message-ID alone doesn't prove that it is the same mail: everybody who
   * got the mail knows it, and could so put another text under the first sender's name.
   */
  #storedCopies({ accountId, providerMessageId, receivedAt, internetMessageId, from }: MessageInput): StoredCopy[] {
    if (providerMessageId === undefined || internetMessageId === undefined) return []
    const copies = this.#prepare<StoredCopy>(`
      SELECT ${KNOWN}, is_from_me,
             deleted_at IS NOT NULL OR NOT EXISTS (
               SELECT 1 FROM provider_message_identity
                WHERE message_id = message.id AND is_current = 1 AND id_format <> 'rest'
             ) AS has_lost_id
        FROM message
       WHERE account_id = ? AND received_at = ? AND internet_message_id = ? AND lower(from_address) IS lower(?)
       ORDER BY rowid DESC
    `)
    return copies.all(accountId, receivedAt, internetMessageId, from?.address ?? null)
  }

  #threadOfConversation({ accountId, providerThreadId, threadId }: MessageInput): string {
    if (providerThreadId === undefined) return threadId
    const thread = this.#prepare<{ thread_id: string }>(
      'SELECT thread_id FROM provider_thread_identity WHERE account_id = ? AND remote_id = ?',
    )
    return thread.get(accountId, providerThreadId)?.thread_id ?? randomUUIDv7()
  }

  /**
   * Others have written since, and that was here first: a first listing, a folder that nobody had read or a search has brought
   * this one late. But what turns up in the Inbox after its thread was judged has lain in Junk, or was overtaken. Unless the
   * user has found it: where they search, nobody may have read before, and mail is older than what the agents take up.
   */
  #isOld(threadId: string, { accountId, folderId, receivedAt }: MessageInput): boolean {
    const newest = this.#prepare<{ received_at: string }>(`
      SELECT received_at FROM message
       WHERE thread_id = ? AND is_from_me = 0 AND received_at <= ? -- a wrong clock can date mail in the future
       ORDER BY received_at DESC LIMIT 1
    `)
    const { received_at: newestAt = '' } = newest.get(threadId, new Date().toISOString()) ?? {}
    const isOvertaken = Date.parse(newestAt) - Date.parse(receivedAt) > OUT_OF_ORDER_MS
    if (this.#isSought) return isOvertaken || receivedAt < reviewHorizon()
    if (!isOvertaken) return false
    const isMissed = this.#prepare(`
      SELECT 1 FROM mail_location AS place JOIN classification ON thread_id = ? AND superseded_by IS NULL
       WHERE place.account_id = ? AND place.remote_id = ? AND lower(system_role) = 'inbox'
    `)
    return receivedAt < reviewHorizon() || isMissed.get(threadId, accountId, folderId ?? null) === undefined
  }

  /** It is named after its newest mail that has a subject, in whatever order they come. */
  #writeThread(threadId: string, messageId: string, message: MessageInput): void {
    const writeThread = this.#prepare(`
      INSERT INTO thread (id, account_id, subject, last_message_at)
      VALUES (?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE
         SET subject = CASE WHEN excluded.last_message_at >= coalesce(last_message_at, '')
                            THEN coalesce(excluded.subject, subject)
                            ELSE coalesce(subject, excluded.subject) END,
             last_message_at = max(coalesce(last_message_at, ''), excluded.last_message_at)
    `)
    writeThread.run(threadId, message.accountId, message.subject?.trim() || null, message.receivedAt)
    // A conversation keeps the thread that it has. One that has none gets the thread of its first message, unless others are
    // there: an answer leaves its conversation when the user gives it another subject.
    const writeIdentity = this.#prepare(`
      INSERT INTO provider_thread_identity (thread_id, account_id, remote_id)
      VALUES (?, ?, ?)
      ON CONFLICT (account_id, remote_id) DO NOTHING
      ON CONFLICT (thread_id, account_id) DO UPDATE SET remote_id = excluded.remote_id
        WHERE NOT EXISTS (SELECT 1 FROM message WHERE thread_id = excluded.thread_id AND id <> ? AND deleted_at IS NULL)
    `)
    writeIdentity.run(threadId, message.accountId, message.providerThreadId ?? message.threadId, messageId)
  }
}

function idKey({ accountId, providerMessageId, id }: MessageInput): string {
  return JSON.stringify(providerMessageId === undefined ? [id] : [accountId, providerMessageId])
}

/** Without a Message-ID nothing tells two copies from two mails. */
function copyKey(message: MessageInput): string {
  const { accountId, receivedAt, internetMessageId, from } = message
  if (internetMessageId === undefined) return idKey(message)
  return JSON.stringify([accountId, receivedAt, internetMessageId, from?.address?.toLowerCase()])
}
