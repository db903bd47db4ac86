import type { RichMessageBlockView, RichMessageSpanView } from '#shared/views/rich-message.ts'
import { linesIn } from './long-text.ts'
import { sumOf } from './passages.ts'

export type TableRow = Extract<RichMessageBlockView, { kind: 'table' }>['rows'][number]

/** About as many lines of text are as high as the block, and take as long to lay out. */
export function linesOfBlock(block: RichMessageBlockView): number {
  switch (block.kind) {
    case 'paragraph':
    case 'heading':
      return linesOfSpans(block.spans) + 0.5
    case 'list':
      return sumOf(block.items, linesOfSpans)
    case 'table':
      return sumOf(block.rows, linesOfRow)
    case 'quote':
    case 'signature':
      return sumOf(block.blocks, linesOfBlock)
    case 'rule':
      return 1
  }
}

export function linesOfRow({ cells }: TableRow): number {
  return cells.reduce((most, { spans }) => Math.max(most, linesOfSpans(spans)), 1) + cells.length / 10
}

export function linesOfSpans(spans: readonly RichMessageSpanView[]): number {
  return Math.ceil(sumOf(spans, linesOfSpan))
}

export function linesOfSpan(span: RichMessageSpanView): number {
  return linesIn(span.kind === 'image' ? span.alt : span.text) + 0.05
}
