import { READ_LENGTH } from './long-mail.ts'
import { withoutLink } from './rich-message-spans.ts'
import type { RichMessageBlock, RichMessageSpan } from './rich-message-types.ts'

/** Quotes and signatures inside one another. A tree as deep as a stranger likes could be neither stored nor walked. */
export const QUOTE_DEPTH = 100

/** Every span of the blocks, in reading order. */
export function* allSpans(blocks: readonly RichMessageBlock[]): Generator<RichMessageSpan> {
  for (const block of blocks) {
    switch (block.kind) {
      case 'paragraph':
      case 'heading':
        yield* block.spans
        break
      case 'list':
        yield* block.items.flat()
        break
      case 'table':
        for (const row of block.rows) for (const cell of row.cells) yield* cell.spans
        break
      case 'quote':
      case 'signature':
        yield* allSpans(block.blocks)
    }
  }
}

/** More than the addresses of a mail can take, unless they are repeated. */
const ADDRESSES_LENGTH = 2 * READ_LENGTH

/**
 * An address is kept with every piece of its link's text, and 200 KB of HTML could make gigabytes of that, which nothing can
 * store. Links past that length are read as mere text.
 */
export function withoutEndlessAddresses(blocks: RichMessageBlock[]): RichMessageBlock[] {
  let length = 0
  const isWithinLength = (span: RichMessageSpan) => {
    length += ('href' in span && span.href?.length) || 0
    return length <= ADDRESSES_LENGTH
  }
  if (allSpans(blocks).every(isWithinLength)) return blocks
  length = 0
  return withSpans(blocks, (spans) => spans.map((span) => (isWithinLength(span) ? span : withoutLink(span))))
}

type ChangeSpans = (spans: readonly RichMessageSpan[]) => readonly RichMessageSpan[]

/** The same blocks with every list of spans changed. Whatever is left empty by that is gone, at every depth, but for cells. */
export function withSpans(blocks: readonly RichMessageBlock[], change: ChangeSpans): RichMessageBlock[] {
  return blocks.map((block) => blockWithSpans(block, change)).filter((block) => !isEmpty(block))
}

function blockWithSpans(block: RichMessageBlock, change: ChangeSpans): RichMessageBlock {
  switch (block.kind) {
    case 'paragraph':
    case 'heading':
      return { ...block, spans: change(block.spans) }
    case 'list':
      return { ...block, items: block.items.map(change).filter((item) => item.length > 0) }
    case 'table': {
      const rows = block.rows.map(({ cells }) => ({
        cells: cells.map((cell) => ({ ...cell, spans: change(cell.spans) })),
      }))
      return { ...block, rows: rows.filter(({ cells }) => cells.some(({ spans }) => spans.length > 0)) }
    }
    case 'quote':
    case 'signature':
      return { ...block, blocks: withSpans(block.blocks, change) }
    case 'rule':
      return block
  }
}

export function isEmpty(block: RichMessageBlock): boolean {
  switch (block.kind) {
    case 'paragraph':
    case 'heading':
      return block.spans.length === 0
    case 'list':
      return block.items.length === 0
    case 'table':
      return block.rows.length === 0
    case 'quote':
    case 'signature':
      return block.blocks.length === 0
    case 'rule':
      return false
  }
}
