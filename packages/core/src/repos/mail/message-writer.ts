import type { Prepare } from '../../db/prepared-once.ts'
import type { MessageInput } from '../../mail-source.ts'
import { legibleText } from '../../text/legible-text.ts'
import type { PlacedMessage } from './message-places.ts'

/** Writes one batch of messages with their identities, locations and attachments. */
export class MessageWriter {
  readonly #prepare: Prepare
  readonly #now = new Date().toISOString()

  constructor(prepare: Prepare) {
    this.#prepare = prepare
  }

  write(placed: readonly PlacedMessage[]): void {
    for (let start = 0; start < placed.length; start += ROWS_A_STATEMENT) {
      this.#writeMessages(placed.slice(start, start + ROWS_A_STATEMENT))
    }
    for (const { message, messageId } of placed) {
      this.#writeIdentity(messageId, message)
      this.#writeLocations(messageId, message)
      this.#writeCacheState(messageId, message)
      this.#writeAttachments(messageId, message)
    }
  }

  /**
   * One statement for many messages: the search index writes a new part of itself after each statement, and joining
   * those parts takes longer than all the rest.
   */
  #writeMessages(placed: readonly PlacedMessage[]): void {
    const folder = this.#prepare<{ id: string }>('SELECT id FROM folder WHERE id = ? AND account_id = ?')
    const rows = placed.map(({ message, messageId, threadId }) => [
      messageId,
      threadId,
      message.accountId,
      folder.get(message.folderId ?? null, message.accountId)?.id ?? null,
      message.internetMessageId ?? null,
      message.from?.name ?? null,
      message.from?.address ?? null,
      JSON.stringify(message.replyTo),
      JSON.stringify(message.to),
      JSON.stringify(message.cc),
      message.subject ?? null,
      message.preview ?? null,
      message.bodyText ?? null,
      message.bodyRich ? JSON.stringify(message.bodyRich) : null,
      message.receivedAt,
      message.isRead ? 1 : 0,
      message.isFromMe ? 1 : 0,
      message.hasAttachments ? 1 : 0,
      message.attachmentText ?? null,
      message.webLink ?? null,
      this.#now,
    ])
    const row = `(${rows[0].map(() => '?').join(', ')})`
    const write = this.#prepare(`
      INSERT INTO message (id, thread_id, account_id, folder_id, internet_message_id, from_name, from_address,
                           reply_to_json, to_json, cc_json, subject, preview, body_text, body_rich_json, received_at,
                           is_read, is_from_me, has_attachments, attachment_text, web_link, ingested_at)
      VALUES ${rows.map(() => row).join(', ')}
      ON CONFLICT (id) DO UPDATE SET ${CHANGEABLE} = ${SIGHTED} WHERE ${CHANGEABLE} IS NOT ${SIGHTED}
    `)
    write.run(...rows.flat().map((value) => (typeof value === 'string' ? legibleText(value) : value)))
  }

  /** A message that got another id has lost its former one, which may turn up again on a copy of the same mail. */
  #writeIdentity(messageId: string, { accountId, providerMessageId }: MessageInput): void {
    if (providerMessageId === undefined) return
    const free = this.#prepare(`
      DELETE FROM provider_message_identity WHERE account_id = ? AND remote_id = ? AND message_id <> ?
    `)
    free.run(accountId, providerMessageId, messageId)
    const retireOthers = this.#prepare(`
      UPDATE provider_message_identity SET is_current = 0 WHERE message_id = ? AND remote_id <> ? AND is_current = 1
    `)
    retireOthers.run(messageId, providerMessageId)
    const write = this.#prepare(`
      INSERT INTO provider_message_identity (message_id, account_id, remote_id, id_format, is_current, discovered_at)
      SELECT ?, id, ?, CASE provider WHEN 'google' THEN 'gmail' ELSE 'rest-immutable' END, 1, ?
        FROM account WHERE id = ?
      ON CONFLICT (message_id, remote_id) DO UPDATE SET id_format = excluded.id_format, is_current = 1
    `)
    write.run(messageId, providerMessageId, this.#now, accountId)
  }

  #writeLocations(messageId: string, { accountId, locationIds, folderId }: MessageInput): void {
    if (locationIds) this.#prepare('DELETE FROM message_location WHERE message_id = ?').run(messageId)
    const enter = this.#prepare(`
      INSERT OR IGNORE INTO message_location (message_id, location_id)
      SELECT ?, id FROM mail_location WHERE account_id = ? AND (remote_id = ? OR id = ?)
    `)
    for (const remoteId of locationIds ?? (folderId === undefined ? [] : [folderId])) {
      this.#adoptFolder(remoteId)
      enter.run(messageId, accountId, remoteId, remoteId)
    }
  }

  /** The sync may know a folder before the mailbox's locations have been listed. */
  #adoptFolder(folderId: string): void {
    const adopt = this.#prepare(`
      INSERT INTO mail_location (id, account_id, remote_id, kind, display_name, system_role, watched, can_move_to,
                                 delta_cursor, synced_at)
      SELECT folder.id, folder.account_id, folder.id,
             CASE account.provider WHEN 'google' THEN 'label' ELSE 'folder' END,
             folder.display_name, folder.well_known, folder.watched,
             coalesce(lower(folder.well_known), '')
               NOT IN ('sentitems', 'drafts', 'deleteditems', 'junkemail', 'outbox'),
             folder.delta_link, folder.synced_at
        FROM folder JOIN account ON account.id = folder.account_id
       WHERE folder.id = ?
      ON CONFLICT DO NOTHING
    `)
    adopt.run(folderId)
  }

  /** `locationIds` are all that hold the message. The folder of a Gmail message is only one of its labels. */
  #writeCacheState(messageId: string, { accountId, bodyText, isDraft, locationIds }: MessageInput): void {
    const write = this.#prepare(`
      INSERT INTO message_cache_state (message_id, body_cached, memberships_complete, verified_at)
      SELECT @messageId, @hasBody, @hasLocations OR provider <> 'google', @now FROM account WHERE id = @accountId
      ON CONFLICT (message_id) DO UPDATE
         SET body_cached = max(body_cached, excluded.body_cached),
             memberships_complete = max(memberships_complete, @hasLocations),
             verified_at = excluded.verified_at
    `)
    write.run({
      messageId,
      accountId,
      hasBody: bodyText === undefined || isDraft ? 0 : 1,
      hasLocations: locationIds ? 1 : 0,
      now: this.#now,
    })
  }

  #writeAttachments(messageId: string, { attachments, hasAttachments, bodyText }: MessageInput): void {
    // As a draft, a mail may have had files that were taken out again.
    const hasNone = !hasAttachments && bodyText !== undefined
    if (!attachments && !hasNone) return
    this.#prepare('DELETE FROM message_attachment WHERE message_id = ?').run(messageId)
    const insert = this.#prepare(`
      INSERT INTO message_attachment (id, message_id, provider_attachment_id, filename, mime_type, size_bytes, is_inline)
      VALUES (?, ?, ?, ?, ?, ?, ?)
    `)
    for (const { id, filename, mimeType, sizeBytes, isInline } of attachments ?? []) {
      insert.run(`${messageId}:${id}`, messageId, id, filename, mimeType ?? null, sizeBytes ?? null, isInline ? 1 : 0)
    }
  }
}

/** Well below the engine's limit of values in one statement. */
const ROWS_A_STATEMENT = 100

/** Who wrote a message never changes. To whom and when does, while it is a draft. */
const CHANGEABLE = `(
  folder_id, reply_to_json, to_json, cc_json, subject, preview, received_at, is_read, has_attachments,
  body_text, body_rich_json, attachment_text, web_link, deleted_at
)`

/** What a provider leaves out of the last lines was not read, so it stays. A message seen again is live again. */
const SIGHTED = `(
  excluded.folder_id, excluded.reply_to_json, excluded.to_json, excluded.cc_json, excluded.subject, excluded.preview,
  excluded.received_at, excluded.is_read, excluded.has_attachments,
  coalesce(excluded.body_text, body_text), ${readWithText('body_rich_json')}, ${readWithText('attachment_text')},
  coalesce(excluded.web_link, web_link), NULL
)`

/** Whoever reads a message's text reads this too, so that what is missing then is gone. */
function readWithText(column: string): string {
  return `iif(excluded.body_text IS NULL, coalesce(excluded.${column}, ${column}), excluded.${column})`
}
