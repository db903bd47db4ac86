/** The one to step to. From a conversation that has left the list it is the nearest end, and no end wraps. */
export function adjacentConversation<Row extends { readonly threadId: string }>(
  rows: readonly Row[],
  selectedId: string | undefined,
  direction: 'next' | 'previous',
): Row | undefined {
  const at = rows.findIndex(({ threadId }) => threadId === selectedId)
  if (at === -1) return direction === 'next' ? rows[0] : rows.at(-1)
  return rows[direction === 'next' ? at + 1 : at - 1]
}
