import type { RichMessageImageView, RichMessageSpanView } from '#shared/views/rich-message.ts'
import { ExternalLink } from '../components/ExternalLink.tsx'
import { inOrder } from './in-order.tsx'
import { inPassages } from './in-passages.tsx'
import { piecesOf } from './long-text.ts'
import { linesOfSpan } from './rich-lines.ts'
import './RichSpans.css'

export function RichSpans({ spans }: { readonly spans: readonly RichMessageSpanView[] }) {
  return inPassages(spans.flatMap(shortSpans), linesOfSpan, (some) => inOrder(some, richSpan), 'span')
}

function shortSpans(span: RichMessageSpanView): readonly RichMessageSpanView[] {
  if (span.kind === 'image') return span.src ? [span] : piecesOf(span.alt).map((alt) => ({ ...span, alt }))
  return piecesOf(span.text).map((text) => ({ ...span, text }))
}

function richSpan(span: RichMessageSpanView) {
  if (span.kind === 'image') return richImage(span)
  const words = span.kind === 'link' ? <ExternalLink href={span.href}>{span.text}</ExternalLink> : span.text
  const valid = span.struck ? <s>{words}</s> : words
  const slanted = span.italic ? <em>{valid}</em> : valid
  return span.bold ? <strong>{slanted}</strong> : slanted
}

/** The agents read what a linked image is called, so the user has to see it as well. */
function richImage({ src, alt, href }: RichMessageImageView) {
  const words = alt && <em className="rich-image__alt">{alt}</em>
  if (!src) return href && words ? <ExternalLink href={href}>{words}</ExternalLink> : words
  if (!href) return <img className="rich-image" src={src} alt={alt} loading="lazy" decoding="async" />
  return (
    <ExternalLink href={href}>
      <img className="rich-image" src={src} alt={alt ? '' : href} loading="lazy" decoding="async" />
      {words}
    </ExternalLink>
  )
}
