const MOST_NAMED = 3

/** "“Send the list”, “Call Ben”", and of many how many more there are. */
export function namedTasks(titles: readonly string[]): string {
  const named = titles.slice(0, MOST_NAMED).map((title) => `“${title}”`)
  const others = titles.length - named.length
  return `${named.join(', ')}${others > 0 ? ` and ${others} more` : ''}`
}
