import type { ComposeMode } from '@tolvane/core/mail-source.ts'
import { parseComposeAddresses } from '@tolvane/core/repos/compose/compose-addresses.ts'
import { quotedText } from '@tolvane/core/text/outgoing-html.ts'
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
 * The words that the user wrote. The body of a forward may end with the forwarded message as pasted text, which the send
 * adds anyway.
 */
export function ownText(mode: ComposeMode, bodyText: string, quote: QuotedMessage | null): string {
  if (mode !== 'forward' || !quote) return bodyText
  const nextMarker = (after: number) => bodyText.indexOf(FORWARD_MARKER, after)
  for (let end = nextMarker(0); end !== -1; end = nextMarker(end + 1)) {
    if (isCopy(bodyText.slice(end + FORWARD_MARKER.length), quote)) return bodyText.slice(0, end).trimEnd()
  }
  return bodyText
}

/** Whether what stands below the marker is this message and nothing else. The lines at its head may differ. */
function isCopy(pasted: string, quote: QuotedMessage): boolean {
  const [head = ''] = /^\s*\n(?:[A-Z][a-z]+: .*(?:\r?\n|$))*/.exec(pasted) ?? []
  const words = (text: string) => text.replace(/\s+/g, ' ').trim()
  const sender = quote.fromName || quote.fromAddress || ''
  return head.includes(sender) && words(pasted.slice(head.length)) === words(quotedText(quote))
}
