/**
 * The words of a search as a full-text query: each may be the beginning of a word, and all must be there. Null when there
 * is no word in it.
 */
export function ftsQuery(search: string): string | null {
  return searchedWords(search).map(beginningOfWord).join(' ') || null
}

/** An accent can come as a sign of its own, which would cut the word in two. */
export function searchedWords(search: string): string[] {
  return search.normalize().match(/[\p{L}\p{N}_]+/gu) ?? []
}

/** Quoted, nothing that a user types is taken for the engine's own syntax. */
export function beginningOfWord(word: string): string {
  return `"${word}"*`
}
