import { itemMark } from './list-numbers.ts'
import { compactStoredSpans } from './rich-message-spans.ts'
import type {
  RichMessageBlock,
  RichMessageBody,
  RichMessageList,
  RichMessageRow,
  RichMessageSpan,
} from './rich-message-types.ts'

/**
 * What the reader shows, as text that keeps its layout in line breaks. The plain-text reader reads these marks back: a bullet
 * before a list item, asterisks around stressed words, a link's address in parentheses behind its label, ">" before quoted
 * lines. What was struck out stands between tildes, or it would read as valid.
 */
export function richBodyToText({ blocks }: RichMessageBody): string {
  return textOfBlocks(blocks, 0)
}

function textOfBlocks(blocks: readonly RichMessageBlock[], quotes: number): string {
  return joined(
    blocks.map((block) => textOfBlock(block, quotes)),
    '\n\n',
  )
}

function textOfBlock(block: RichMessageBlock, quotes: number): string {
  switch (block.kind) {
    case 'paragraph':
    case 'heading':
      return withQuoteMarks(textOfSpans(block.spans), quotes)
    case 'list':
      return withQuoteMarks(textOfList(block), quotes)
    case 'table':
      return withQuoteMarks(joined(block.rows.map(textOfRow), '\n\n'), quotes)
    case 'quote':
      return textOfBlocks(block.blocks, quotes + 1)
    case 'signature':
      return textOfBlocks(block.blocks, quotes)
    case 'rule':
      return ''
  }
}

const MOST_QUOTE_MARKS = 10

function withQuoteMarks(text: string, quotes: number): string {
  return quotes === 0 ? text : text.replace(/^(?=.)/gm, '> '.repeat(Math.min(quotes, MOST_QUOTE_MARKS)))
}

function textOfList({ ordered, items, start = 1, numbering }: RichMessageList): string {
  const mark = (index: number) => (ordered ? itemMark(start + index, numbering) : '•')
  const texts = items.map(textOfSpans)
  return joined(
    texts.map((text, index) => text && `${mark(index)} ${text}`),
    '\n',
  )
}

/** An empty cell is told where the first row names all columns, or nobody could tell a debit from a credit. */
function textOfRow({ cells }: RichMessageRow, _: number, [names]: readonly RichMessageRow[]): string {
  const isNamed =
    cells.length > 2 &&
    cells.length === names.cells.length &&
    names.cells.slice(1).every(({ spans }) => spans.length > 0)
  return joined(
    cells.map(({ spans }) => (isNamed && spans.length === 0 ? '–' : textOfSpans(spans))),
    '\n',
  )
}

function joined(texts: readonly string[], separator: string): string {
  return texts.filter((text) => text !== '').join(separator)
}

/** Without images, for the user sees them: what they are called only their sender knows. */
function textOfSpans(spans: readonly RichMessageSpan[]): string {
  const words = spans.filter(({ kind }) => kind !== 'image')
  return markedText(words.length < spans.length ? compactStoredSpans(words) : words, ['href', 'struck', 'bold'])
}

type Mark = 'href' | 'struck' | 'bold'

/** Each mark stands around the whole run of spans that have it, and a longer run around a shorter one. */
function markedText(spans: readonly RichMessageSpan[], marks: readonly Mark[]): string {
  const texts: string[] = []
  for (let start = 0, end = 0; start < spans.length; start = end) {
    const ends = marks.map((mark) => endOfRun(spans, start, mark))
    end = Math.max(start + 1, ...ends)
    const mark = marks[ends.indexOf(end)]
    const inside = marks.filter((each) => each !== mark)
    texts.push(mark ? marked(markedText(spans.slice(start, end), inside), mark, spans[start]) : wordsOf(spans[start]))
  }
  return texts.join('')
}

/** The start itself, where nothing is marked so. */
function endOfRun(spans: readonly RichMessageSpan[], start: number, mark: Mark): number {
  const value = markOn(spans[start], mark)
  let end = start
  while (value && end < spans.length && markOn(spans[end], mark) === value) end++
  return end
}

function markOn(span: RichMessageSpan, mark: Mark): string | true | undefined {
  if (span.kind === 'image') return undefined
  if (mark === 'href') return span.kind === 'link' ? span.href : undefined
  return span[mark]
}

function marked(text: string, mark: Mark, span: RichMessageSpan): string {
  if (mark === 'href') {
    const words = text.trimEnd()
    return `${words} ( ${markOn(span, mark)} )${text.slice(words.length)}`
  }
  const sign = mark === 'struck' ? '~~' : '*'
  return text.replace(/\S(?:.*\S)?/g, (line) => sign + line + sign)
}

/** Without soft hyphens, or no search would find the word. */
function wordsOf(span: RichMessageSpan): string {
  return span.kind === 'image' ? '' : span.text.replaceAll('\u00ad', '')
}
