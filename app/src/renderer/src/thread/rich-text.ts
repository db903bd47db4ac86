import type { RichMessageBlockView, RichMessageSpanView } from '#shared/views/rich-message.ts'

/** What the blocks say, without their form. */
export function richText(blocks: readonly RichMessageBlockView[]): string {
  return blocks.map(blockText).join('\n')
}

function blockText(block: RichMessageBlockView): string {
  switch (block.kind) {
    case 'paragraph':
    case 'heading':
      return spansText(block.spans)
    case 'list':
      return block.items.map(spansText).join('\n')
    case 'table':
      return block.rows.flatMap(({ cells }) => cells.map(({ spans }) => spansText(spans))).join('\n')
    case 'quote':
    case 'signature':
      return richText(block.blocks)
    case 'rule':
      return ''
  }
}

function spansText(spans: readonly RichMessageSpanView[]): string {
  return spans.map((span) => (span.kind === 'image' ? span.alt : span.text)).join('')
}
