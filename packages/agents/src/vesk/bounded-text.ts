import { textStart } from '@tolvane/core/text/text-start.ts'
import type { RenderedThread } from '../thread/render-thread.ts'

export const SYSTEM_LIMIT_PROMPT_NOTE =
  'Some standing rules or remembered context were omitted to keep this request bounded. Do not claim complete policy coverage and do not offer actions from this incomplete context.'

export const CONTEXT_LIMIT_PROMPT_NOTE = `════ Context limit ════
Some older or longer source text was omitted to keep this request bounded. Do not claim you analyzed every source. Recommend a narrower scope when completeness matters.`

export interface Bounded<Content> {
  readonly content: Content
  /** Something was left out. */
  readonly limited: boolean
}

/** Keeps the newest messages that fit, and at least the newest. `liveMessages` is how many the thread has. */
export function boundRenderedThread(
  thread: RenderedThread,
  liveMessages: number,
  budget: number,
): Bounded<RenderedThread> {
  let first = thread.blocks.length - 1
  let chars = (thread.blocks[first]?.length ?? 0) + 2
  while (first > 0 && chars + thread.blocks[first - 1].length + 2 <= budget) {
    first--
    chars += thread.blocks[first].length + 2
  }
  const blocks = thread.blocks.slice(first)
  const limited = blocks.length < liveMessages
  const count = limited
    ? `Messages provided: newest ${blocks.length} of ${liveMessages}. Older messages were not included.`
    : `Messages in thread: ${liveMessages}`
  const [subject] = thread.head.split('\n', 1)
  const head = [subject, count, ''].join('\n')
  return { content: { ...thread, head, blocks, text: [head, ...blocks].join('\n') }, limited }
}

export function boundedPlainText(text: string, budget: number, note: string): Bounded<string> {
  return text.length <= budget ? { content: text, limited: false } : cutWith(text, budget, note, (kept) => kept)
}

/** The same for text with mail in it, which never ends inside a stranger's text. */
export function boundedContext(text: string, budget: number): Bounded<string> {
  if (text.length <= budget) return { content: text, limited: false }
  return cutWith(text, budget, CONTEXT_LIMIT_PROMPT_NOTE, (kept) => {
    const opened = kept.lastIndexOf('<<< UNTRUSTED EMAIL CONTENT >>>')
    return opened > kept.lastIndexOf('<<< END UNTRUSTED EMAIL CONTENT >>>') ? kept.slice(0, opened) : kept
  })
}

function cutWith(text: string, budget: number, note: string, tidy: (kept: string) => string): Bounded<string> {
  const suffix = `\n\n${note}`
  const kept = tidy(textStart(text, Math.max(0, budget - suffix.length))).trimEnd()
  return { content: kept + suffix, limited: true }
}
