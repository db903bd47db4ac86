import type { MessageBlock } from '#shared/text/message-block-types.ts'
import { ExternalLink } from '../components/ExternalLink.tsx'
import { inOrder } from './in-order.tsx'
import { inPassages } from './in-passages.tsx'
import { MessageSpans } from './MessageSpans.tsx'
import { linesOfField, linesOfItem } from './plain-lines.ts'
import { Quotation } from './Quotation.tsx'
import './Block.css'
import './message-block.css'

/** One part of a plain-text mail. */
export function Block({ block }: { readonly block: MessageBlock }) {
  switch (block.kind) {
    case 'heading':
      return (
        <h3 className="message-block" data-kind="heading">
          <MessageSpans text={block.text} />
        </h3>
      )
    case 'action':
      return (
        <p className="message-block" data-kind="action">
          <ExternalLink href={block.href}>{withArrow(block.text)}</ExternalLink>
        </p>
      )
    case 'links':
      return (
        <p className="message-block" data-kind="links">
          {inOrder(block.links, ({ text, href }) => (
            <ExternalLink href={href}>{text}</ExternalLink>
          ))}
        </p>
      )
    case 'rule':
      return <hr className="message-block" data-kind="rule" aria-hidden />
    case 'fields':
      return inPassages(block.fields, linesOfField, (some) => (
        <dl className="message-block" data-kind="fields">
          {inOrder(some, ({ label, value }) => (
            <>
              <dt>{label}</dt>
              <dd>
                <MessageSpans text={value} />
              </dd>
            </>
          ))}
        </dl>
      ))
    case 'list':
      return inPassages(block.items, linesOfItem, (some) => (
        <ul className="message-block" data-kind="list">
          {inOrder(some, (item) => (
            <li>
              <MessageSpans text={item} />
            </li>
          ))}
        </ul>
      ))
    case 'quote':
      return (
        <Quotation>
          <p className="message-block" data-kind="text">
            <MessageSpans text={block.text} />
          </p>
        </Quotation>
      )
    default:
      return (
        <p className="message-block" data-kind="text">
          <MessageSpans text={block.text} />
        </p>
      )
  }
}

function withArrow(label: string): string {
  return /[→›»➔➜⇒>]$/.test(label) ? label : `${label} →`
}
