import type { MessageBlock } from '#shared/text/message-block-types.ts'
import { Block } from './Block.tsx'
import { inOrder } from './in-order.tsx'
import './Body.css'

/** A plain-text mail. The small print of a bulk mail stays readable, but steps back. */
export function Body({ blocks }: { readonly blocks: readonly MessageBlock[] }) {
  const footer = blocks.findIndex((block) => block.footer)
  const end = footer < 0 ? blocks.length : footer
  return (
    <>
      {inOrder(blocks.slice(0, end), drawn)}
      {footer >= 0 && <footer className="message-footer">{inOrder(blocks.slice(end), drawn)}</footer>}
    </>
  )
}

const drawn = (block: MessageBlock) => <Block block={block} />
