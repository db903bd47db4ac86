import type { RichMessageBlockView, RichMessageBodyView } from '#shared/views/rich-message.ts'
import { inOrder } from './in-order.tsx'
import { inPassages } from './in-passages.tsx'
import { Quotation } from './Quotation.tsx'
import { RichSpans } from './RichSpans.tsx'
import { RichTable } from './RichTable.tsx'
import { linesOfBlock, linesOfSpans } from './rich-lines.ts'
import './message-block.css'
import './RichMessage.css'

const NUMBERINGS = { a: 'lower-alpha', A: 'upper-alpha', i: 'lower-roman', I: 'upper-roman' }

/** A sender's HTML as it was kept: its structure, in the application's own look. */
export function RichMessage({ body }: { readonly body: RichMessageBodyView }) {
  return <div className="rich-message">{richBlocks(body.blocks)}</div>
}

function richBlocks(blocks: readonly RichMessageBlockView[]) {
  return inPassages(blocks, linesOfBlock, (some) => inOrder(some, richBlock))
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
      const { ordered, start = 1, numbering } = block
      return inPassages(block.items, linesOfSpans, (some, place) => {
        const items = inOrder(some, (item) => (
          <li>
            <RichSpans spans={item} />
          </li>
        ))
        const look = { className: 'message-block', 'data-kind': 'list' }
        if (!ordered) return <ul {...look}>{items}</ul>
        const first = start + place
        return (
          <ol
            {...look}
            start={first === 1 ? undefined : first}
            style={{ listStyleType: numbering && NUMBERINGS[numbering] }}
          >
            {items}
          </ol>
        )
      })
    }
    case 'table':
      return <RichTable rows={block.rows} />
    case 'quote':
      return <Quotation>{richBlocks(block.blocks)}</Quotation>
    case 'signature':
      return <footer className="message-block rich-message__signature">{richBlocks(block.blocks)}</footer>
    case 'rule':
      return <hr className="message-block" data-kind="rule" aria-hidden />
  }
}
