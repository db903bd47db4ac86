/** The same list when there is nowhere to go. */
export function moveItemByOffset(ids: readonly string[], itemId: string, delta: 1 | -1): readonly string[] {
  const from = ids.indexOf(itemId)
  const to = from + delta
  if (from === -1 || to < 0 || to >= ids.length) return ids
  return ids.toSpliced(from, 1).toSpliced(to, 0, itemId)
}
