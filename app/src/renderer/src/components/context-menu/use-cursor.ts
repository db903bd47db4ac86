import { useState } from 'react'
import { focusableIndexes, type MenuItem, nextFocus } from '../menu/menu-items.ts'

/**
 * The entry that the keyboard points at. In another list it stays where it is if something can be run there, else it goes
 * to the first such entry. The pointer can leave it on a disabled one; the arrows go on from there.
 */
export function useCursor(items: readonly MenuItem[]): [number | null, (index: number | null) => void] {
  const [pointed, setPointed] = useState<{ items?: readonly MenuItem[]; index: number | null }>({ index: null })
  const stops = focusableIndexes(items)
  const isKept = pointed.index !== null && (pointed.items === items || stops.includes(pointed.index))
  return [isKept ? pointed.index : (stops[0] ?? null), (index) => setPointed({ items, index })]
}

/** Undefined for a key that doesn't move it. */
export function cursorAfter(key: string, items: readonly MenuItem[], cursor: number | null): number | null | undefined {
  switch (key) {
    case 'ArrowDown':
      return nextFocus(items, cursor, 1)
    case 'ArrowUp':
      return nextFocus(items, cursor, -1)
    case 'Home':
      return nextFocus(items, null, 1)
    case 'End':
      return nextFocus(items, null, -1)
  }
}
