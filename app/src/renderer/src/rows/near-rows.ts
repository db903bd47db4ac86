import { createContext } from 'react'
import { flushSync } from 'react-dom'

/** Drawn beyond each edge of the window, in px, so that a fast scroll shows no gap. */
const BEYOND = 600

/** False for what stands in a row out of sight, which draws no more than what must stay. */
export const IsNear = createContext(true)

/** Always the same object. */
export interface NearRows {
  /** Returns what ends it. */
  readonly add: (row: HTMLElement, setNear: (isNear: boolean) => void) => () => void
  /** Tells the rows that have come near, and those that no longer are. */
  readonly look: () => void
  /** Looks with each scroll, until the returned function is called. */
  readonly follow: () => () => void
}

/** Which rows of a long list are in view, or soon will be. `list` is their parent. */
export function nearRows(list: () => HTMLElement | null): NearRows {
  const rows = new Map<Element, (isNear: boolean) => void>()
  let near: ReadonlySet<Element> = new Set()
  const look = () => {
    const all = [...(list()?.children ?? [])]
    const from = placeOf(all, ({ bottom }) => bottom >= -BEYOND)
    const to = placeOf(all, ({ top }) => top > innerHeight + BEYOND)
    const before = near
    near = new Set(all.slice(from, to))
    for (const row of before.difference(near)) rows.get(row)?.(false)
    for (const row of near.difference(before)) rows.get(row)?.(true)
  }
  const scroll = () => flushSync(look) // or the rows would come a frame later than the place for them
  return {
    look,
    add(row, setNear) {
      rows.set(row, setNear)
      return () => void rows.delete(row)
    },
    follow() {
      document.addEventListener('scroll', scroll, { capture: true, passive: true })
      addEventListener('resize', scroll)
      return () => {
        document.removeEventListener('scroll', scroll, { capture: true })
        removeEventListener('resize', scroll)
      }
    },
  }
}

/** Of the first element that is so, as are all behind it. */
function placeOf(elements: readonly Element[], isSo: (box: DOMRect) => boolean): number {
  let [low, high] = [0, elements.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (isSo((elements[middle] as Element).getBoundingClientRect())) high = middle
    else low = middle + 1
  }
  return low
}
