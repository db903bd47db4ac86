import { createHash, randomUUID } from 'node:crypto'
import type { Db } from '../../db/store.ts'

/** Of all attachments of a draft together. */
export const MAX_COMPOSE_ATTACHMENT_BYTES = 20 * 1024 * 1024

export interface ComposeAttachment {
  readonly id: string
  readonly source: ComposeAttachmentSource
  readonly filename: string
  readonly mimeType: string | null
  readonly sizeBytes: number
  /** In lower-case hexadecimal. */
  readonly sha256: string
  /** Its bytes are still stored. */
  readonly ready: boolean
  readonly position: number
}

/** A file that the user added, or one of the message that is forwarded. */
export type ComposeAttachmentSource = 'local' | 'forwarded'

export interface ComposeAttachmentInput {
  readonly filename: string
  readonly mimeType?: string
  readonly content: Uint8Array
  readonly source?: ComposeAttachmentSource
}

/** The files of the composer's drafts. What may happen to them when is decided by `ComposeRepo`. */
export class ComposeAttachments {
  readonly #db: Db
  readonly #ofDraft

  constructor(db: Db) {
    this.#db = db
    // Asked for each draft of a list, and each second for one that is being sent. Any other way to see that there are
    // bytes makes the engine read them, and so does a column behind them in the row, unless the index has it.
    this.#ofDraft = db.prepare<[string], Omit<ComposeAttachment, 'ready'> & { readonly ready: number }>(`
      SELECT id, source, filename, mime_type AS mimeType, size_bytes AS sizeBytes, sha256,
             typeof(content) <> 'null' AS ready, position
        FROM compose_attachment
       WHERE draft_id = ?
       ORDER BY position, rowid
    `)
  }

  ofDraft(draftId: string): ComposeAttachment[] {
    return this.#ofDraft.all(draftId).map((attachment) => ({ ...attachment, ready: attachment.ready === 1 }))
  }

  /** Refuses so many bytes more than a draft can have. */
  mustHaveRoom(draftId: string, sizeBytes: number): void {
    const storedBytes = this.ofDraft(draftId).reduce((sum, stored) => sum + stored.sizeBytes, 0)
    if (storedBytes + sizeBytes > MAX_COMPOSE_ATTACHMENT_BYTES) {
      throw new Error('Attachments may total at most 20 MiB per draft.')
    }
  }

  /** All of them or none. */
  add(draftId: string, files: readonly ComposeAttachmentInput[]): void {
    this.mustHaveRoom(
      draftId,
      files.reduce((sum, { content }) => sum + content.byteLength, 0),
    )
    const stored = this.ofDraft(draftId)
    if (files.some(({ filename }) => filename.trim() === '' || /[\r\n]/.test(filename))) {
      throw new Error('Attachment filenames must be valid.')
    }
    const insert = this.#db.prepare(`
      INSERT INTO compose_attachment (id, draft_id, source, filename, mime_type, size_bytes, sha256, content, position,
                                      created_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
    `)
    const now = new Date().toISOString()
    this.#db.transaction(() => {
      for (const [index, { filename, mimeType, content, source = 'local' }] of files.entries()) {
        const size = content.byteLength
        const position = stored.length + index
        insert.run(
          randomUUID(),
          draftId,
          source,
          filename,
          mimeType ?? null,
          size,
          sha256(content),
          content,
          position,
          now,
        )
      }
    })()
  }

  remove(draftId: string, attachmentId: string): void {
    this.#db.prepare('DELETE FROM compose_attachment WHERE draft_id = ? AND id = ?').run(draftId, attachmentId)
  }

  removeForwarded(draftId: string): void {
    this.#db.prepare(`DELETE FROM compose_attachment WHERE draft_id = ? AND source = 'forwarded'`).run(draftId)
  }

  /** The very bytes that were added, or null when they are no longer stored. */
  content(draftId: string, attachmentId: string): Uint8Array | null {
    const stored = this.#db
      .prepare<[string, string], { content: Uint8Array | null; sha256: string }>(
        'SELECT content, sha256 FROM compose_attachment WHERE draft_id = ? AND id = ?',
      )
      .get(draftId, attachmentId)
    if (!stored?.content) return null
    if (sha256(stored.content) !== stored.sha256) {
      throw new Error('An attachment failed its integrity check. Remove it and add it again.')
    }
    return stored.content
  }

  /** The list of files stays, to show what the draft had. */
  dropContent(draftId: string): void {
    this.#db.prepare('UPDATE compose_attachment SET content = NULL WHERE draft_id = ?').run(draftId)
  }

  /**
   * Of sent drafts whose mail has come back from the mailbox, which has the files too. Returns how many it dropped. The
   * mailbox may keep the mail under another id than it sent it, so the user's own mail of that day is looked through.
   */
  dropContentHeldByMailbox(): number {
    const drop = this.#db.prepare(`
      UPDATE compose_attachment
         SET content = NULL
       WHERE typeof(content) <> 'null'
         AND EXISTS (
           SELECT 1
             FROM compose_draft AS draft
            WHERE draft.id = compose_attachment.draft_id AND draft.state = 'sent'
              AND (
                EXISTS (
                  SELECT 1 FROM provider_message_identity
                   WHERE account_id = draft.account_id AND remote_id = draft.provider_message_id
                )
                OR EXISTS (
                  SELECT 1
                    FROM message JOIN message_attachment AS file ON file.message_id = message.id
                   WHERE message.is_from_me = 1 AND message.deleted_at IS NULL AND message.account_id = draft.account_id
                     AND message.received_at BETWEEN strftime('%Y-%m-%dT%H', draft.sent_at, '-12 hours')
                                                 AND strftime('%Y-%m-%dT%H', draft.sent_at, '+12 hours')
                     AND message.subject = draft.subject AND file.filename = compose_attachment.filename
                )
              )
         )
    `)
    return drop.run().changes
  }
}

function sha256(content: Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}
