import type { Db } from '@tolvane/core/db/store.ts'
import { IN_DRAFTS } from '@tolvane/core/repos/mail/mail.ts'

/** A stored message as prompts need it. */
export interface PromptMessage {
  readonly id: string
  readonly from_name: string | null
  readonly from_address: string | null
  readonly subject: string | null
  readonly body_text: string | null
  readonly preview: string | null
  readonly attachment_text: string | null
  readonly received_at: string
  readonly is_from_me: number
  /** Whom the sender wants to have the answers. */
  readonly reply_to_json: string
}

/** The newest messages of a thread, the oldest of them first. */
export function newestThreadMessages(db: Db, threadId: string, limit = 12): PromptMessage[] {
  const newest = db.prepare<[string, number], PromptMessage>(`
    SELECT id, from_name, from_address, subject, body_text, attachment_text, received_at, is_from_me, reply_to_json,
           CASE WHEN body_rich_json IS NULL THEN preview END AS preview -- a preview can say what the mail hides
      FROM message
     WHERE thread_id = ? AND deleted_at IS NULL AND NOT ${IN_DRAFTS}
     ORDER BY received_at DESC, rowid DESC
     LIMIT ?
  `)
  return newest.all(threadId, limit).reverse()
}

/** Who wrote last, the user apart. */
export function latestInbound(messages: readonly PromptMessage[]): PromptMessage | undefined {
  return messages.findLast((message) => !message.is_from_me)
}

export function latestInboundSender(messages: readonly PromptMessage[]): string | null {
  const message = latestInbound(messages)
  return message?.from_name || message?.from_address || null
}
