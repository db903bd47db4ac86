import type { ComposeMode, MailProvider } from '@tolvane/core/mail-source.ts'
import { quotedText } from '@tolvane/core/text/outgoing-html.ts'
import { FORWARD_MARKER, type QuotedMessage, quoteHeader } from '@tolvane/core/text/quoted-message.ts'
import { clipped } from '@tolvane/core/text/text-start.ts'
import type { ComposePreviewView } from '#shared/views/compose.ts'
import { outgoingQuote, type QuoteSourceRow } from './quote.ts'

const EXCERPT_LINES = 6
/** A line can be as long as a mail. */
const EXCERPT_CHARS = 5000

export interface PreviewedDraft {
  readonly mode: ComposeMode
  readonly source: QuoteSourceRow | null
  readonly signature: string
  readonly provider: MailProvider
  /** For the date of the quote. Absent: the machine's own, as in the mail that is sent. */
  readonly timeZone?: string
}

export function composePreviewView(draft: PreviewedDraft): ComposePreviewView {
  const { mode, source, signature, provider, timeZone } = draft
  const quote = outgoingQuote(mode, source)
  return {
    signature,
    quoteHeader: quote && (mode === 'forward' ? FORWARD_MARKER : quoteHeader(quote, timeZone)),
    quoteExcerpt: quote && quoteExcerpt(quote),
    providerQuotes: provider === 'microsoft',
  }
}

function quoteExcerpt(quote: QuotedMessage): string | null {
  const lines = quotedText(quote).split('\n', EXCERPT_LINES)
  const text = lines.map((line) => line.trimEnd()).join('\n')
  return clipped(text.trimEnd(), EXCERPT_CHARS) || null
}
