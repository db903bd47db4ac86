import type { RichMessageSpanView } from '#shared/views/rich-message.ts'
import { ExternalLink } from '../components/ExternalLink.tsx'
import { inOrder } from './in-order.tsx'
import './RichSpans.css'

export function RichSpans({ spans }: { readonly spans: readonly RichMessageSpanView[] }) {
  return inOrder(spans, richSpan)
}

function richSpan(span: RichMessageSpanView) {
  if (span.kind === 'image') {
    if (span.src) return <img className="rich-image" src={span.src} alt={span.alt} loading="lazy" decoding="async" />
    return span.alt && <em className="rich-image__alt">{span.alt}</em>
  }
  const words = span.kind === 'link' ? <ExternalLink href={span.href}>{span.text}</ExternalLink> : span.text
  const valid = span.struck ? <s>{words}</s> : words
  const slanted = span.italic ? <em>{valid}</em> : valid
  return span.bold ? <strong>{slanted}</strong> : slanted
}
