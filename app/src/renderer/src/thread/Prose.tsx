import { messageBlocks } from '#shared/text/message-blocks.ts'
import { Block } from './Block.tsx'
import { inOrder } from './in-order.tsx'

/** A whole passage of plain text that is no mail, so it has no small print to set apart. */
export function Prose({ text }: { readonly text: string }) {
  return inOrder(messageBlocks(text), (block) => <Block block={block} />)
}
