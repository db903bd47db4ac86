import type { MessageBlock, MessageField } from '#shared/text/message-block-types.ts'
import { linesIn } from './long-text.ts'
import { sumOf } from './passages.ts'

/** As in `rich-lines.ts`, for the blocks of a plain text. */
export function linesOfBlock(block: MessageBlock): number {
  switch (block.kind) {
    case 'fields':
      return sumOf(block.fields, linesOfField)
    case 'list':
      return sumOf(block.items, linesOfItem)
    case 'links':
    case 'rule':
      return 1
    default:
      return linesOfItem(block.text) + 0.5
  }
}

export function linesOfField({ value }: MessageField): number {
  return linesOfItem(value)
}

export function linesOfItem(text: string): number {
  return Math.ceil(linesIn(text))
}
