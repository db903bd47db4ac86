import { createContext, startTransition } from 'react'
import { flushSync } from 'react-dom'

/** Drawn beyond each edge of the window, in px. New ones come a few at a time, when that much less is left. */
const BEYOND = 700
const STEP = 150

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
  let near: readonly Element[] = []

  const tellRows = (begin: (change: () => void) => void) => {
    const all = [...(list()?.children ?? [])]
    const from = placeOf(all, ({ bottom }) => bottom >= -BEYOND)
    const to = placeOf(all, ({ top }) => top > innerHeight + BEYOND)
    const [before, now] = [new Set(near), new Set(all.slice(from, to))]
    near = [...now]
    for (const row of before.difference(now)) begin(() => rows.get(row)?.(false))
    for (const row of now.difference(before)) begin(() => rows.get(row)?.(true))
  }
  const look = () => tellRows((change) => change())
  /** How far the near rows reach beyond the window, on the side where that is less. */
  const reach = () => {
    const { firstElementChild, lastElementChild } = list() ?? {}
    const [first, last] = [near[0], near.at(-1)]
    if (!first || !last) return 0
    const above = first === firstElementChild ? BEYOND : -first.getBoundingClientRect().top
    const below = last === lastElementChild ? BEYOND : last.getBoundingClientRect().bottom - innerHeight
    return Math.min(above, below)
  }
  const scroll = () => {
    const left = reach()
    if (left <= 0)
      flushSync(look) // at once, or an empty place would be seen
    else if (left < BEYOND - STEP) tellRows(startTransition) // one by one: React takes many in one for a fault
  }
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
