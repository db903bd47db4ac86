import type { ReactNode } from 'react'
import { inOrder } from './in-order.tsx'
import { isShort, passagesOf } from './passages.ts'
import './in-passages.css'

/**
 * Draws a long part of a message in passages. The browser lays out only those near the view: the whole takes half a minute in
 * some mail. `draw` gets neighbours, and the place of the first of them.
 */
export function inPassages<Item>(
  items: readonly Item[],
  linesOf: (item: Item) => number,
  draw: (items: readonly Item[], place: number) => ReactNode,
  Box: 'div' | 'span' = 'div', // a span within a paragraph
): ReactNode {
  const passages = passagesOf(items, linesOf)
  if (passages.length === 1) return draw(items, 0)
  return inOrder(passages, ({ items, place, lines }) => {
    if (!isShort(lines) && Box === 'div') return draw(items, place) // it has passages of its own
    return (
      <Box
        className={Box === 'div' ? 'message-block passage' : 'passage'}
        style={{ containIntrinsicBlockSize: heightOf(lines) }}
      >
        {draw(items, place)}
      </Box>
    )
  })
}

/** That of a passage which has yet to be laid out. */
export function heightOf(lines: number): string {
  return `auto ${lines}lh`
}
