/**
 * The words of a search as a full-text query: each may be the beginning of a word, and all must be there. Null when there
 * is no word in it. Quoted, nothing that a user types is taken for the engine's own syntax. An accent can come as a sign of
 * its own, which would cut the word in two.
 */
export function ftsQuery(search: string): string | null {
  const words = search.normalize().match(/[\p{L}\p{N}_]+/gu)
  return words ? words.map((word) => `"${word}"*`).join(' ') : null
}
