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
  const numbered = (Array.isArray(entries) ? entries : []).map((entry) => ({ entry, number: entry?.[field] }))
  const first = firstNumber(new Set(numbered.map(({ number }) => number)), count)
  const byNumber = new Map<number, unknown>()
  if (first === null) return byNumber
  for (const { entry, number } of numbered) {
    const own = number - first + 1
    if (Number.isInteger(number) && own >= 1 && own <= count && !byNumber.has(own)) byNumber.set(own, entry)
  }
  return byNumber
}

/**
 * Now and then a model counts from 0, and each entry would go to the item before its own. That is certain only when every
 * item has its entry. Null: nobody can tell what the numbers mean.
 */
function firstNumber(given: ReadonlySet<unknown>, count: number): 0 | 1 | null {
  if (!given.has(0)) return 1
  const isWhole = given.size === count && new Set<unknown>(Array(count).keys()).isSubsetOf(given)
  return isWhole ? 0 : null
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
