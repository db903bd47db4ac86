import type { ComposeMode } from '../../mail-source.ts'
import {
  type ComposeAddress,
  invalidAddresses,
  normaliseAddresses,
  parseComposeAddresses,
} from './compose-addresses.ts'
import type { ComposeAttachment } from './compose-attachments.ts'

/** Who wrote the first words. */
export type ComposeOrigin = 'human' | 'drafter' | 'chaser' | 'vesk'

/**
 * `queued` waits out the time in which the user can still undo the send, `sending` is in the hands of a sender. A draft
 * in `send_unknown` may have reached its recipients: only the user, who can look into Sent, decides how it goes on.
 * `sent` and `discarded` are the ends.
 */
export type ComposeState = 'editing' | 'queued' | 'sending' | 'send_unknown' | 'sent' | 'discarded'

/** Neither sent nor discarded, for queries on `compose_draft`. An index names the same states. */
export const LIVE_COMPOSE_DRAFT = `state IN ('editing', 'queued', 'sending', 'send_unknown')`

export interface ComposeDraft {
  readonly id: string
  readonly accountId: string
  readonly threadId: string | null
  /** The message that is answered or forwarded. */
  readonly sourceMessageId: string | null
  readonly mode: ComposeMode
  readonly origin: ComposeOrigin
  readonly originActionId: string | null
  /** It is no longer exactly what it was when it was made. */
  readonly revised: boolean
  readonly to: readonly ComposeAddress[]
  readonly cc: readonly ComposeAddress[]
  readonly bcc: readonly ComposeAddress[]
  readonly subject: string
  /** The user's own words. Signature and quoted message join them when the draft is sent. */
  readonly bodyText: string
  readonly includeOriginalAttachments: boolean
  readonly state: ComposeState
  /** Rises with every change. A window names the revision that it shows, and can't overwrite a newer one. */
  readonly revision: number
  readonly sendNotBefore: string | null
  /** Of the last try to send the draft as it is now. It travels in the mail, so that this try can be found in Sent. */
  readonly sendAttemptId: string | null
  /** Of the sent mail. Until then it names the provider's own draft, if a try to send has made one. */
  readonly providerMessageId: string | null
  /** Why it was not sent, or may not have been. While a retry is on its way: why an earlier try is in doubt. */
  readonly lastError: string | null
  readonly createdAt: string
  readonly updatedAt: string
  readonly sentAt: string | null
  readonly attachments: readonly ComposeAttachment[]
}

export interface ComposeDraftRow {
  readonly id: string
  readonly account_id: string
  readonly thread_id: string | null
  readonly source_message_id: string | null
  readonly mode: ComposeMode
  readonly origin: ComposeOrigin
  readonly origin_action_id: string | null
  readonly revised: number
  readonly to_json: string
  readonly cc_json: string
  readonly bcc_json: string
  readonly subject: string
  readonly body_text: string
  readonly include_original_attachments: number
  readonly state: ComposeState
  readonly revision: number
  readonly send_not_before: string | null
  readonly send_attempt_id: string | null
  readonly provider_message_id: string | null
  readonly last_error: string | null
  readonly created_at: string
  readonly updated_at: string
  readonly sent_at: string | null
}

export function toComposeDraft(row: ComposeDraftRow, attachments: readonly ComposeAttachment[]): ComposeDraft {
  return {
    id: row.id,
    accountId: row.account_id,
    threadId: row.thread_id,
    sourceMessageId: row.source_message_id,
    mode: row.mode,
    origin: row.origin,
    originActionId: row.origin_action_id,
    revised: row.revised === 1,
    to: normaliseAddresses(parseComposeAddresses(row.to_json)),
    cc: normaliseAddresses(parseComposeAddresses(row.cc_json)),
    bcc: normaliseAddresses(parseComposeAddresses(row.bcc_json)),
    subject: row.subject,
    bodyText: row.body_text,
    includeOriginalAttachments: row.include_original_attachments === 1,
    state: row.state,
    revision: row.revision,
    sendNotBefore: row.send_not_before,
    sendAttemptId: row.send_attempt_id,
    providerMessageId: row.provider_message_id,
    lastError: row.last_error,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    sentAt: row.sent_at,
    attachments,
  }
}

/** The most undeliverable recipients that a refusal names. */
const MAX_NAMED_INVALID = 5

/** Throws the sentence that tells the user what the draft still lacks. */
export function validateSendable({ to, cc, bcc, bodyText, attachments }: ComposeDraft): void {
  const recipients = [...to, ...cc, ...bcc]
  const invalid = [...new Set(invalidAddresses(recipients))]
  if (invalid.length > 0) {
    const named = invalid.slice(0, MAX_NAMED_INVALID).join(', ')
    const others = invalid.length - MAX_NAMED_INVALID
    throw new Error(`Invalid address: ${named}${others > 0 ? `, and ${others} more` : ''}`)
  }
  if (recipients.length === 0) throw new Error('Add at least one recipient before sending.')
  if (bodyText.trim() === '' && attachments.length === 0) {
    throw new Error('Write a message or add an attachment before sending.')
  }
  if (attachments.some(({ ready }) => !ready)) throw new Error('One or more attachments are not ready.')
}
