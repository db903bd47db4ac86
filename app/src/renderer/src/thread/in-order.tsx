import { createElement, Fragment, type ReactNode } from 'react'

/** Draws the parts of a message, which have no ids. They never change places, so they need none: React takes them as written out. */
export function inOrder<Item>(items: readonly Item[], draw: (item: Item, place: number) => ReactNode): ReactNode {
  return createElement(Fragment, null, ...items.map(draw))
}
