import { Fragment, type ReactNode } from 'react'

/** Draws the parts of a message, which have no ids. They never change places, so the place of each is its key. */
export function inOrder<Item>(items: readonly Item[], draw: (item: Item, place: number) => ReactNode): ReactNode {
  // biome-ignore lint/suspicious/noArrayIndexKey: see above
  return items.map((item, place) => <Fragment key={place}>{draw(item, place)}</Fragment>)
}
