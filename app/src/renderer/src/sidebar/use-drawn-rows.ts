import { type UIEvent, useState } from 'react'

const BATCH = 60 // far more than are in sight
const NEAR_PX = 400

/**
 * How many rows a box of its own has to draw. The Sorter may know thousands of names: they come as the user scrolls to
 * them.
 */
export function useDrawnRows(): { readonly count: number; readonly onScroll: (event: UIEvent) => void } {
  const [count, setCount] = useState(BATCH)
  const onScroll = ({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent) => {
    if (scrollHeight - scrollTop - clientHeight < NEAR_PX) setCount(count + BATCH)
  }
  return { count, onScroll }
}
