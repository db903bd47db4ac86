const NUMBER = /\d+(?:[.,:]\d+)*/g
/** Written with a capital inside a sentence. */
const NAME = /(?<![.!?:•\n"“]\s*|^)(?<![\p{L}\p{N}’'-])\p{Lu}[\p{L}’'-]+/gu

/**
 * The amounts, days and names in a text that none of its sources has. Whether they are invented only a person can say, and
 * only a person finds a wrong name at the beginning of a sentence.
 */
export function unfoundedWords(text: string, sources: readonly string[]): string[] {
  const source = sources.join('\n')
  const numbers = new Set(source.match(NUMBER))
  const words = new Set(`I ${source}`.toLowerCase().match(/[\p{L}-]+/gu))
  const names = (text.match(NAME) ?? []).filter((name) => !words.has(name.toLowerCase().replace(/[’'].*/, '')))
  return [...(text.match(NUMBER) ?? []).filter((number) => !numbers.has(number)), ...names]
}
