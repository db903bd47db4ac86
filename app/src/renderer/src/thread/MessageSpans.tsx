import { messageSpans } from '#shared/text/message-spans.ts'
import { ExternalLink } from '../components/ExternalLink.tsx'
import { inOrder } from './in-order.tsx'

/** A run of plain text with its stress and its web addresses. */
export function MessageSpans({ text }: { readonly text: string }) {
  return inOrder(messageSpans(text), (span) => {
    if ('href' in span) return <ExternalLink href={span.href}>{span.label}</ExternalLink>
    return span.bold ? <strong>{span.text}</strong> : span.text
  })
}
