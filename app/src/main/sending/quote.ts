import type { ComposeMode } from '@tolvane/core/mail-source.ts'
import { parseComposeAddresses } from '@tolvane/core/repos/compose/compose-addresses.ts'
import { FORWARD_MARKER, type QuotedMessage } from '@tolvane/core/text/quoted-message.ts'
import { richMessageBodyFromJson } from '@tolvane/core/text/rich-message-stored.ts'
import type { ComposeSourceRow } from './compose-source.ts'

export type QuoteSourceRow = Pick<
  ComposeSourceRow,
  'from_name' | 'from_address' | 'received_at' | 'subject' | 'to_json' | 'body_text' | 'body_rich_json'
>

/** What the sent mail shows below the user's words, or null when it shows nothing. */
export function outgoingQuote(mode: ComposeMode, source: QuoteSourceRow | null): QuotedMessage | null {
  return source && mode !== 'new' ? quotedMessageFromRow(source) : null
}

export function quotedMessageFromRow(row: QuoteSourceRow): QuotedMessage {
  return {
    fromName: row.from_name,
    fromAddress: row.from_address,
    sentAt: row.received_at,
    subject: row.subject,
    to: parseComposeAddresses(row.to_json).filter(({ name, address }) => name || address),
    rich: richMessageBodyFromJson(row.body_rich_json),
    text: row.body_text,
  }
}

/**
 * The words that the user wrote. The body of a forward may hold the forwarded message as pasted text as well, which the
 * send adds anyway.
 */
export function ownText(mode: ComposeMode, bodyText: string): string {
  const end = mode === 'forward' ? bodyText.indexOf(FORWARD_MARKER) : -1
  return end === -1 ? bodyText : bodyText.slice(0, end).trimEnd()
}
