import { itemMark } from './list-numbers.ts'
import { wordsFor } from './rich-message-images.ts'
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
  const texts = blocks.map((block) => {
    if (!('blocks' in block)) return withQuoteMarks(textOfBlock(block), quotes)
    return textOfBlocks(block.blocks, block.kind === 'quote' ? quotes + 1 : quotes)
  })
  return joined(texts, `\n${marksOf(quotes).trimEnd()}\n`)
}

function textOfBlock(block: Exclude<RichMessageBlock, { readonly blocks: unknown }>): string {
  switch (block.kind) {
    case 'paragraph':
    case 'heading':
      return textOfSpans(block.spans)
    case 'list':
      return textOfList(block)
    case 'table':
      return textOfTable(block.rows)
    case 'rule':
      return ''
  }
}

const MOST_QUOTE_MARKS = 10

function marksOf(quotes: number): string {
  return '> '.repeat(Math.min(quotes, MOST_QUOTE_MARKS))
}

/** Blank lines have them as well: the paragraphs of one quote stay together. */
function withQuoteMarks(text: string, quotes: number): string {
  const marks = marksOf(quotes)
  return quotes === 0 ? text : text.replace(/^(?=.)/gm, marks).replace(/^(?=\n)/gm, marks.trimEnd())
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
function textOfTable(rows: readonly RichMessageRow[]): string {
  const namedColumns = namesColumns(rows[0]) ? columnsOf(rows[0]) : 0
  const texts = rows.map((row) => {
    const empty = columnsOf(row) === namedColumns ? '–' : ''
    return joined(
      row.cells.map(({ spans }) => (spans.length === 0 ? empty : textOfSpans(spans))),
      '\n',
    )
  })
  return joined(texts, '\n\n')
}

/** The column of the names themselves may have none. Two cells beside each other are often only laid out so. */
function namesColumns({ cells }: RichMessageRow): boolean {
  return (
    cells.slice(1).every(({ spans }) => spans.length > 0) && (cells.length > 2 || cells.some(({ header }) => header))
  )
}

function columnsOf({ cells }: RichMessageRow): number {
  return cells.reduce((sum, { columns = 1 }) => sum + columns, 0)
}

/** Without the empty ones. */
export function joined(texts: readonly string[], separator: string): string {
  return texts.filter((text) => text !== '').join(separator)
}

const ALL_MARKS = ['href', 'struck', 'bold'] as const

function textOfSpans(spans: readonly RichMessageSpan[]): string {
  if (spans.every(({ kind }) => kind !== 'image')) return markedText(spans, ALL_MARKS)
  const words = compactStoredSpans(spans.flatMap(shownWords))
  return markedText(words, ALL_MARKS).replaceAll('  ', ' ') // there was a space on both sides of an image
}

/** What an image is called only its sender knows, unless it is a link: then the reader has the words beside it. */
function shownWords(span: RichMessageSpan): RichMessageSpan[] {
  if (span.kind !== 'image') return [span]
  return span.href ? wordsFor(span) : []
}

type Mark = (typeof ALL_MARKS)[number]

/** Each mark stands around the whole run of spans that have it, and a longer run around a shorter one. */
function markedText(spans: readonly RichMessageSpan[], marks: readonly Mark[]): string {
  let text = ''
  for (let start = 0, end = 0; start < spans.length; start = end) {
    let outer: Mark | undefined
    end = start
    for (const mark of marks) {
      const runEnd = endOfRun(spans, start, mark)
      if (runEnd > end) [outer, end] = [mark, runEnd]
    }
    if (outer) {
      const inside = marks.filter((mark) => mark !== outer)
      text += marked(markedText(spans.slice(start, end), inside), outer, spans[start])
    } else {
      text += wordsOf(spans[start])
      end++
    }
  }
  return text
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
    const address = markOn(span, mark)
    return words === address ? text : `${words} ( ${address} )${text.slice(words.length)}`
  }
  const sign = mark === 'struck' ? '~~' : '*'
  return text.replace(/\S(?:.*\S)?/g, (line) => sign + line + sign)
}

/** Without soft hyphens, or no search would find the word. */
function wordsOf(span: RichMessageSpan): string {
  return span.kind === 'image' ? '' : span.text.replaceAll('\u00ad', '')
}
