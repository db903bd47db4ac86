/** In lines. So much is laid out in a moment. */
const SHORT = 500
export const PASSAGE = 100

/** Neighbours in a long mail. */
export interface Passage<Item> {
  readonly items: readonly Item[]
  /** Where the first of them stands among all. */
  readonly place: number
  readonly lines: number
}

/** One passage of all that is short. What is long by itself stands alone. */
export function passagesOf<Item>(items: readonly Item[], linesOf: (item: Item) => number): readonly Passage<Item>[] {
  const total = sumOf(items, linesOf)
  if (isShort(total)) return [{ items, place: 0, lines: total }]
  const passages: Passage<Item>[] = []
  let place = 0
  let lines = 0
  const endAt = (end: number) => {
    if (end > place) passages.push({ items: items.slice(place, end), place, lines })
    place = end
    lines = 0
  }
  for (const [index, item] of items.entries()) {
    const more = linesOf(item)
    if (!isShort(more)) endAt(index)
    lines += more
    if (lines >= PASSAGE) endAt(index + 1)
  }
  endAt(items.length)
  return passages
}

export function isShort(lines: number): boolean {
  return lines <= SHORT
}

export function sumOf<Item>(items: readonly Item[], numberOf: (item: Item) => number): number {
  return items.reduce((sum, item) => sum + numberOf(item), 0)
}
