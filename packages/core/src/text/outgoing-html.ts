import type { ComposeMode, OutgoingBody } from '../mail-source.ts'
import { forwardHeaderLines, type QuotedMessage, quoteHeader } from './quoted-message.ts'
import { blockquote, richBodyToHtml, withNamedImages } from './rich-body-html.ts'
import { joined, richBodyToText } from './rich-body-text.ts'
import { escapeHtml, normaliseNewlines, textToHtml } from './text-to-html.ts'

export interface OutgoingText {
  readonly bodyText: string
  /** Plain text; may be empty. */
  readonly signature: string
  readonly mode: ComposeMode
  readonly quote?: QuotedMessage | null
  /** For the quote's date. Absent: the machine's own. */
  readonly timeZone?: string
}

const FONT_STYLE = 'font-family:Arial,Helvetica,sans-serif;font-size:14px'

export function buildOutgoingBody({ bodyText, signature, mode, quote, timeZone }: OutgoingText): OutgoingBody {
  const ownHtml = styled(joined([textToHtml(bodyText), textToHtml(signature)], '<p><br></p>'))
  const ownText = joined([trimText(bodyText), trimText(signature)], '\n\n')
  if (!quote || mode === 'new') return { ownHtml, html: ownHtml, text: ownText }
  const added = mode === 'forward' ? forwarded(quote, timeZone) : replyQuote(quote, timeZone)
  return { ownHtml, html: ownHtml + added.html, text: joined([ownText, added.text], '\n\n') }
}

function forwarded(quote: QuotedMessage, timeZone?: string) {
  const header = forwardHeaderLines(quote, timeZone)
  return {
    html: styled(`<p>${header.map(escapeHtml).join('<br>')}</p>${quotedHtml(quote)}`),
    text: joined([header.join('\n'), quotedText(quote)], '\n\n'),
  }
}

function replyQuote(quote: QuotedMessage, timeZone?: string) {
  const header = quoteHeader(quote, timeZone)
  const html = quotedHtml({ ...quote, rich: quote.rich && withNamedImages(quote.rich) })
  return {
    html: styled(`<p>${escapeHtml(header)}</p>${html && blockquote(html)}`),
    text: joined([header, markedLines(quotedText(quote))], '\n'),
  }
}

/** Every character that a mail program may take for a line break begins a marked line, so no quoted word can pass for the user's. */
function markedLines(text: string): string {
  if (text === '') return ''
  const lines = text.split(/[\n\v\f\u0085\u2028\u2029]/)
  return lines.map((line) => (line === '' ? '>' : `> ${line}`)).join('\n')
}

function quotedHtml({ rich, text }: QuotedMessage): string {
  return (rich && richBodyToHtml(rich)) || textToHtml(text ?? '')
}

/** The quoted message in plain text. */
export function quotedText({ rich, text }: QuotedMessage): string {
  return trimText(text ?? '') || (rich ? richBodyToText(withNamedImages(rich)) : '')
}

/** Without blank lines at the start and white space at the end. The first line keeps its indentation. */
function trimText(text: string): string {
  const lines = normaliseNewlines(text)
  const firstWord = lines.length - lines.trimStart().length
  return lines.slice(lines.lastIndexOf('\n', firstWord) + 1).trimEnd()
}

function styled(html: string): string {
  return `<div style="${FONT_STYLE}">${html}</div>`
}
