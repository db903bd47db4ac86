import type { MessageBlock } from '#shared/text/message-block-types.ts'
import { Block } from './Block.tsx'
import { inOrder } from './in-order.tsx'
import { inPassages } from './in-passages.tsx'
import { linesOfBlock } from './plain-lines.ts'
import './Body.css'

/** A plain-text mail. The small print of a bulk mail stays readable, but steps back. */
export function Body({ blocks }: { readonly blocks: readonly MessageBlock[] }) {
  const footer = blocks.findIndex((block) => block.footer)
  const end = footer < 0 ? blocks.length : footer
  return (
    <>
      {inPassages(blocks.slice(0, end), linesOfBlock, drawn)}
      {footer >= 0 && <footer className="message-footer">{inPassages(blocks.slice(end), linesOfBlock, drawn)}</footer>}
    </>
  )
}

function drawn(blocks: readonly MessageBlock[]) {
  return inOrder(blocks, (block) => <Block block={block} />)
}
