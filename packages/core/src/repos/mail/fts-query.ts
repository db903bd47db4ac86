/**
 * The words of a search as a full-text query: each may be the beginning of a word, and all must be there. Null when there
 * is no word in it.
 */
export function ftsQuery(search: string): string | null {
  return searchedWords(search).map(beginningOfWord).join(' ') || null
}

/** Each once. An accent can come as a sign of its own, which would cut the word in two. */
export function searchedWords(search: string): string[] {
  return [...new Set(search.normalize().match(/[\p{L}\p{N}_]+/gu))]
}

/** Quoted, nothing that a user types is taken for the engine's own syntax. */
export function beginningOfWord(word: string): string {
  return `"${word}"*`
}

const AROUND_LENGTH = 2000
/** More than a snippet shows before a word. It would hide that the text is cut there, perhaps within a word. */
const BEFORE_LENGTH = 500

/** The text around the first place that has the longest of the words, or else its beginning. */
export function textAround(words: readonly string[], text: string): string {
  const [longest] = words.toSorted((a, b) => b.length - a.length)
  const beginning = new RegExp(`(?<![\\p{L}\\p{N}])${withoutAccents(longest.slice(0, 50))}`, 'iu')
  const start = Math.max(0, withoutAccents(text).search(beginning) - BEFORE_LENGTH)
  return text.slice(start, start + AROUND_LENGTH)
}

/** As the index compares words. */
function withoutAccents(text: string): string {
  return text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]+/g, '')
    .normalize()
}
