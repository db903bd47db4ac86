import type { ComposeMode, MailProvider } from '@tolvane/core/mail-source.ts'
import { htmlToText } from '@tolvane/core/text/html-text.ts'
import { FORWARD_MARKER, type QuotedMessage, quoteHeader } from '@tolvane/core/text/quoted-message.ts'
import { richBodyToHtml } from '@tolvane/core/text/rich-body-html.ts'
import type { ComposePreviewView } from '#shared/views/compose.ts'
import { outgoingQuote, type QuoteSourceRow } from './quote.ts'

const EXCERPT_LINES = 6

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

function quoteExcerpt({ text, rich }: QuotedMessage): string | null {
  const quoted = text?.trim() ? text : rich ? htmlToText(richBodyToHtml(rich)) : ''
  const lines = quoted.split(/\r?\n/).map((line) => line.trimEnd())
  const start = lines.findIndex((line) => line !== '')
  if (start === -1) return null
  return lines
    .slice(start, start + EXCERPT_LINES)
    .join('\n')
    .trimEnd()
}
