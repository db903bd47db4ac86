/**
 * A batched call numbers its items from 1, and each entry of the answer says which it is for: models leave entries out
 * and shuffle them. The first entry for a number counts.
 */
export function indexByThread(entries: unknown, count: number): Map<number, unknown> {
  return indexByEcho(entries, count, 'thread')
}

export function indexByTask(entries: unknown, count: number): Map<number, unknown> {
  return indexByEcho(entries, count, 'task')
}

function indexByEcho(entries: unknown, count: number, field: 'thread' | 'task'): Map<number, unknown> {
  const byNumber = new Map<number, unknown>()
  for (const entry of Array.isArray(entries) ? entries : []) {
    const number = entry?.[field]
    const isAsked = Number.isInteger(number) && number >= 1 && number <= count
    if (isAsked && !byNumber.has(number)) byNumber.set(number, entry)
  }
  return byNumber
}

/** Cuts a list into groups that fit, in order. What is too large by itself goes alone. */
export function chunkByBudget<Item>(
  items: readonly Item[],
  maxChars: number,
  sizeOf: (item: Item) => number,
): Item[][] {
  const groups: Item[][] = []
  let room = 0
  for (const item of items) {
    const size = sizeOf(item)
    const group = groups.at(-1)
    if (group && size <= room) group.push(item)
    else {
      groups.push([item])
      room = maxChars
    }
    room -= size
  }
  return groups
}
