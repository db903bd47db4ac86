/** A thread that a question can bring in. */
export interface Mentionable {
  readonly threadId: string
  readonly subject: string
}

/** What is being typed after an at sign. */
export interface Mention {
  readonly query: string
  /** Where the at sign stands in the text. */
  readonly from: number
}

/** The threads that one question can bring in. Each takes its share of what the model can read at once. */
export const MAX_CHAT_REFS = 5

/** An at sign within a word, as in an address, begins none. Nobody searches for more than 40 characters. */
const MENTION = /(?<!\S)@([^\s@]{0,40})$/

export function mentionAt(text: string, caret: number): Mention | null {
  const query = MENTION.exec(text.slice(0, Math.max(0, caret)))?.[1]
  return query === undefined ? null : { query, from: Math.min(caret, text.length) - query.length - 1 }
}

/** The text without the mention, and where the caret then stands. */
export function clearMention(
  text: string,
  { query, from }: Mention,
): { readonly text: string; readonly caret: number } {
  const before = text.slice(0, from)
  const after = text.slice(from + 1 + query.length)
  const isDoubleSpace = before.endsWith(' ') && after.startsWith(' ')
  return { text: before + after.slice(isDoubleSpace ? 1 : 0), caret: from }
}

/** Less than that would find nearly every mail. */
export function worthSearching(query: string): boolean {
  return query.trim().length >= 2
}

export function mentionable(
  hits: readonly { readonly threadId: string; readonly subject?: string | null }[],
  attached: readonly string[],
  limit = 6,
): Mentionable[] {
  const found = new Map<string, Mentionable>()
  for (const { threadId, subject } of hits) {
    if (found.size === limit) break
    if (attached.includes(threadId) || found.has(threadId)) continue
    found.set(threadId, { threadId, subject: subject || '(no subject)' })
  }
  return [...found.values()]
}
