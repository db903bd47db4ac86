const MAX_TERMS = 40
const SHORTEST_TERM = 4
/** A word this long says what a text is about. Of shorter ones it takes two. */
const DISTINCTIVE_LENGTH = 7

/** Words that stand in any mail, or in any business. Those shorter than a term are no terms anyway. */
const STOP_WORDS = new Set(
  `with that this from have were your will would should about there their them they been into over than then when what
   which whom please thanks thank regards hello dear best sincerely attached attachment confirm receipt discussed need
   needs know like want make made take example http https`.split(/\s+/),
)

/** What to look for. Terms are letters and digits of any script, which mean nothing else in a full-text query. */
export function queryTerms(text: string): string[] {
  const terms = new Set<string>()
  for (const word of wordsOf(text)) {
    if (word.length >= SHORTEST_TERM && !STOP_WORDS.has(word)) terms.add(word)
    if (terms.size === MAX_TERMS) break
  }
  return [...terms]
}

/**
 * The statements that really are about the terms, the closest first. The full-text index takes a word for its stem and
 * is content with one, so a single everyday word would bring up half of what there is.
 */
export function closestStatements<Entry extends { readonly statement: string }>(
  entries: readonly Entry[],
  terms: readonly string[],
): Entry[] {
  return entries
    .map((entry) => ({ entry, ...overlap(entry.statement, terms) }))
    .filter(({ distinctive, shared }) => distinctive > 0 || shared > 1)
    .sort((a, b) => b.distinctive - a.distinctive || b.shared - a.shared)
    .map(({ entry }) => entry)
}

function overlap(statement: string, terms: readonly string[]): { shared: number; distinctive: number } {
  const words = new Set(wordsOf(statement))
  const shared = terms.filter((term) => words.has(term))
  return { shared: shared.length, distinctive: shared.filter((term) => term.length >= DISTINCTIVE_LENGTH).length }
}

function wordsOf(text: string): string[] {
  return (
    text
      .normalize()
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
  )
}
