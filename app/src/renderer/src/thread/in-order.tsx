import { createElement, Fragment, type ReactNode } from 'react'

/** Draws the parts of a message, which have no ids. They never change places, so React can take them as if written out. */
export function inOrder<Item>(items: readonly Item[], draw: (item: Item, place: number) => ReactNode): ReactNode {
  return createElement(Fragment, null, ...items.map(draw))
}
