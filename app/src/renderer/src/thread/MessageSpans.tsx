import { type MessageSpan, messageSpans } from '#shared/text/message-spans.ts'
import { ExternalLink } from '../components/ExternalLink.tsx'
import { inOrder } from './in-order.tsx'
import { inPassages } from './in-passages.tsx'
import { linesIn, piecesOf } from './long-text.ts'

/** A run of plain text with its stress and its web addresses. */
export function MessageSpans({ text }: { readonly text: string }) {
  return inPassages(messageSpans(text).flatMap(shortSpans), linesOf, (some) => inOrder(some, drawn), 'span')
}

function shortSpans(span: MessageSpan): readonly MessageSpan[] {
  return 'href' in span ? [span] : piecesOf(span.text).map((text) => ({ ...span, text }))
}

function linesOf(span: MessageSpan): number {
  return linesIn('href' in span ? span.label : span.text)
}

function drawn(span: MessageSpan) {
  if ('href' in span) return <ExternalLink href={span.href}>{span.label}</ExternalLink>
  return span.bold ? <strong>{span.text}</strong> : span.text
}
