/** Takes the conversation apart into what came before and the message to read. The items come oldest first. */
export function splitNewest<Item>(items: readonly Item[]): {
  readonly history: readonly Item[]
  readonly newest: Item | undefined
} {
  return { history: items.slice(0, -1), newest: items.at(-1) }
}
