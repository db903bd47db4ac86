import type { RichMessageBlockView, RichMessageBodyView } from '#shared/views/rich-message.ts'
import { inOrder } from './in-order.tsx'
import { Quotation } from './Quotation.tsx'
import { RichSpans } from './RichSpans.tsx'
import { RichTable } from './RichTable.tsx'
import './message-block.css'
import './RichMessage.css'

const NUMBERINGS = { a: 'lower-alpha', A: 'upper-alpha', i: 'lower-roman', I: 'upper-roman' }

/** A sender's HTML as it was kept: its structure, in the application's own look. */
export function RichMessage({ body }: { readonly body: RichMessageBodyView }) {
  return <div className="rich-message">{inOrder(body.blocks, richBlock)}</div>
}

function richBlock(block: RichMessageBlockView) {
  switch (block.kind) {
    case 'paragraph':
      return (
        <p className="message-block" data-kind="text">
          <RichSpans spans={block.spans} />
        </p>
      )
    case 'heading': {
      const Heading = block.level === 3 ? 'h4' : 'h3'
      return (
        <Heading className="message-block" data-kind="heading" data-level={block.level}>
          <RichSpans spans={block.spans} />
        </Heading>
      )
    }
    case 'list': {
      const items = inOrder(block.items, (item) => (
        <li>
          <RichSpans spans={item} />
        </li>
      ))
      const look = { className: 'message-block', 'data-kind': 'list' }
      if (!block.ordered) return <ul {...look}>{items}</ul>
      return (
        <ol {...look} start={block.start} style={{ listStyleType: block.numbering && NUMBERINGS[block.numbering] }}>
          {items}
        </ol>
      )
    }
    case 'table':
      return <RichTable rows={block.rows} />
    case 'quote':
      return <Quotation>{inOrder(block.blocks, richBlock)}</Quotation>
    case 'signature':
      return <footer className="message-block rich-message__signature">{inOrder(block.blocks, richBlock)}</footer>
    case 'rule':
      return <hr className="message-block" data-kind="rule" aria-hidden />
  }
}
