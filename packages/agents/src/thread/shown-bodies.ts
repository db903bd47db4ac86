import { textStart } from '@tolvane/core/text/text-start.ts'

/** Shorter repetitions stay: an answer between quoted lines means nothing without its question. */
const LONGEST_REPETITION = 300
/** So many words in the same order are no chance. */
const PASSAGE_WORDS = 5
/** To compare a mail of a book's length would hold the process up. */
const COMPARED_CHARS = 20_000

/**
 * What prompts show of the messages of a conversation, the oldest first. One that is too long leaves out what those before it
 * have said, since replies carry all of it along, and then its middle.
 */
export function shownBodies(bodies: readonly string[], maxChars: number): string[] {
  const said = new Set<number>()
  return bodies.map((body) => {
    const text = withoutMiddle(body, COMPARED_CHARS)
    const passages = passagesOf(text)
    const repeated = passages.filter(({ key }) => said.has(key))
    for (const { key } of passages) said.add(key)
    return text.length > maxChars ? withoutMiddle(withoutRuns(text, repeated), maxChars) : text
  })
}

/** What a letter asks for, and by when, mostly stands at one of its ends. */
function withoutMiddle(text: string, maxChars: number): string {
  if (text.length <= maxChars) return text
  const endChars = Math.floor(maxChars / 3)
  const end = text.slice(-endChars).replace(/^[\uDC00-\uDFFF]/, '') // half an emoji
  return `${textStart(text, maxChars - endChars)}\n[…truncated]\n${end}`
}

/** Some words that follow one another. */
interface Passage {
  readonly key: number
  readonly start: number
  readonly end: number
}

function withoutRuns(text: string, repeated: readonly Passage[]): string {
  const runs: { readonly start: number; end: number }[] = []
  for (const { start, end } of repeated) {
    const run = runs.at(-1)
    if (run && start <= run.end) run.end = end
    else runs.push({ start, end })
  }
  const parts: string[] = []
  let keptFrom = 0
  for (const { start, end } of runs.filter((run) => run.end - run.start > LONGEST_REPETITION)) {
    parts.push(text.slice(keptFrom, start), '[…quoted from above]')
    keptFrom = end
  }
  return parts.join('') + text.slice(keptFrom)
}

/** Each word together with the next ones. */
function passagesOf(text: string): Passage[] {
  const words = wordsOf(text)
  return words.slice(PASSAGE_WORDS - 1).map(({ end }, index) => {
    const passage = words.slice(index, index + PASSAGE_WORDS)
    return { key: passage.reduce((key, word) => mixed(key, word.key), 0), start: words[index].start, end }
  })
}

/** Lines don't count: mail programs break the ones that they quote anew, and put a sign before each. */
function wordsOf(text: string): Passage[] {
  return Array.from(text.matchAll(/[^\s>]+/g), ({ 0: word, index }) => {
    let key = 0
    for (let at = 0; at < word.length; at++) key = mixed(key, word.charCodeAt(at))
    return { key, start: index, end: index + word.length }
  })
}

/** Numbers stand for words. To compare these themselves takes ten times as long. */
function mixed(key: number, next: number): number {
  return (Math.imul(key, 65_599) + next) | 0
}
