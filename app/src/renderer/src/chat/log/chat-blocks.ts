/** One part of an answer. */
export type ChatBlock =
  | { readonly kind: 'paragraph' | 'heading' | 'quote' | 'code'; readonly text: string }
  | {
      /**
       * Neighbouring items of the same sort share one block; nesting is not kept.
       */
      readonly kind: 'list'
      readonly ordered: boolean
      /** The number of the first item. */
      readonly start: number
      /**
       * The array itself is not readonly, because addItem pushes later items into a block that is
       * already in the result.
       */
      readonly items: string[]
    }

const FENCE = /^\s*```/
const HEADING = /^#{1,6}\s+(.+)$/
/**
 * The number is captured only for '3.' or '3)'. For a bullet it stays undefined, which is how
 * addItem tells the two sorts apart.
 */
const ITEM = /^\s*(?:[-*+]|(\d+)[.)])\s+(.+)$/
const QUOTE = /^>\s?(.*)$/

/** The parts of an answer. Only explicit marks make more of a line than a paragraph: nothing is guessed from its length. */
export function chatBlocks(answer: string): ChatBlock[] {
  const blocks: ChatBlock[] = []
  let paragraph: string[] = []
  // Null means outside a fence. An empty array means inside one that has no lines yet, so it must
  // not be treated as null.
  let code: string[] | null = null
  // Flushes the open paragraph before anything else is added, which keeps the blocks in the order
  // of the text. Called with nothing, it only ends the paragraph.
  const add = (...next: readonly ChatBlock[]) => {
    if (paragraph.length > 0) blocks.push({ kind: 'paragraph', text: paragraph.join('\n') })
    paragraph = []
    blocks.push(...next)
  }
  const addItem = (text: string, number?: string) => {
    // Has to come before the look at the last block. In '- a', 'plain', '- b' the paragraph then
    // stands in between, and b starts a new list.
    add()
    const last = blocks.at(-1)
    const ordered = number !== undefined
    // A blank line adds no block, so '3. Review', blank, '4) Approve' is one list from 3 on; the 4
    // itself is not kept.
    if (last?.kind === 'list' && last.ordered === ordered) last.items.push(text)
    else add({ kind: 'list', ordered, start: Number(number ?? 1), items: [text] })
  }
  const addLine = (line: string) => {
    const [, heading] = HEADING.exec(line) ?? []
    const [, number, item] = ITEM.exec(line) ?? []
    const [, quote] = QUOTE.exec(line) ?? []
    if (line.trim() === '') add()
    else if (heading !== undefined) add({ kind: 'heading', text: heading })
    else if (item !== undefined) addItem(item, number)
    else if (quote !== undefined) add({ kind: 'quote', text: quote })
    else paragraph.push(line)
  }

  for (const line of answer.replaceAll('\r\n', '\n').split('\n')) {
    // The fence is tested before any other mark, so '# a' or a blank line within code stays as
    // written.
    if (!FENCE.test(line)) code ? code.push(line) : addLine(line)
    else if (code) {
      add({ kind: 'code', text: code.join('\n') })
      code = null
    } else {
      add()
      code = []
    }
  }
  // Code without a closing fence runs to the end of the answer. The call is needed even without
  // code, since it flushes the last paragraph.
  add(...(code ? [{ kind: 'code', text: code.join('\n') } as const] : []))
  return blocks
}
