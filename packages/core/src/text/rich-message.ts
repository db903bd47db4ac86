import type { HtmlElement, HtmlNode, HtmlParent } from './html-tree.ts'
import { ListCounter } from './list-numbers.ts'
import { END_IS_MISSING, firstPart } from './long-mail.ts'
import { isEmpty, QUOTE_DEPTH } from './rich-message-blocks.ts'
import { attribute, isElement, isSignature, keepsLinesInside, strikesOut } from './rich-message-elements.ts'
import { filledRows } from './rich-message-grid.ts'
import { inlineSpans } from './rich-message-inline.ts'
import { compactSpans } from './rich-message-spans.ts'
import { cellsOf, elementsBelow, layoutOf, type MailLayout, rowsOf } from './rich-message-tables.ts'
import type {
  RichMessageBlock,
  RichMessageBody,
  RichMessageCell,
  RichMessageList,
  RichMessageSpan,
} from './rich-message-types.ts'
import { visibleTree } from './visible-tree.ts'

export {
  type InlineImage,
  MAX_IMAGE_BYTES,
  normaliseContentId,
  resolveRichMessageImages,
  richMessageContentIds,
} from './rich-message-images.ts'
export { richMessageBodyFromJson } from './rich-message-stored.ts'
export type * from './rich-message-types.ts'

/** What a sender's HTML says, without its markup, or undefined when it says nothing. */
export function richMessageBody(html: string): RichMessageBody | undefined {
  if (html.trim() === '') return undefined
  const part = firstPart(html)
  const blocks = blocksIn(visibleTree(part.html))
  if (part.isCut) blocks.push({ kind: 'paragraph', spans: [{ kind: 'text', text: END_IS_MISSING, italic: true }] })
  return blocks.length > 0 ? { version: 1, blocks } : undefined
}

/** Of a mail that shows nothing: what it hides, or else where its pictures lead. */
export function hiddenMessageBody(html: string): RichMessageBody {
  const root = visibleTree(firstPart(html).html, true)
  const blocks = blocksIn(root)
  if (blocks.length > 0) return { version: 1, blocks }
  const addresses = elementsBelow(root, 'a').map((link) => attribute(link, 'href'))
  const text = addresses.filter((address) => /^https?:/i.test(address)).join(' ')
  return { version: 1, blocks: [{ kind: 'paragraph', spans: [{ kind: 'text', text }] }] }
}

function blocksIn(root: HtmlParent): RichMessageBlock[] {
  const blocks: RichMessageBlock[] = []
  addBlocks(root.childNodes, { depth: 0, quotes: 0, keepsLines: false, layout: layoutOf(root) }, blocks)
  return blocks
}

/** Where an element stands. */
interface Place {
  readonly depth: number
  /** How many quotes and signatures are around it. */
  readonly quotes: number
  readonly keepsLines: boolean
  readonly struck?: true
  readonly layout: MailLayout
}

/** Mail may nest without end. Deeper elements are read as text in place, deeper quotes as part of the one around them. */
const ELEMENT_DEPTH = 500

/**
 * A table without content was read in vain and its inside is read again, so it counts for many levels. Else empty tables
 * inside one another would have the same text read hundreds of times.
 */
const REREAD_LEVELS = 50

/** Elements without a block of their own: what they hold stands among the blocks around them. */
const CONTAINERS = new Set('html body main article section aside header footer address center div form'.split(' '))
const BLOCKS = new Set([...CONTAINERS, ...'h1 h2 h3 h4 h5 h6 p pre ul ol table blockquote hr'.split(' ')])

/**
 * Adds the block elements among the nodes as they come, and what lies between them as paragraphs. All levels write into
 * one list: handing lists up would copy the same blocks once a level.
 */
function addBlocks(nodes: readonly HtmlNode[], place: Place, blocks: RichMessageBlock[]): void {
  let run: HtmlNode[] = []
  const endRun = () => {
    add({ kind: 'paragraph', spans: spansOf(run, place) }, blocks)
    run = []
  }
  for (const node of nodes) {
    if (place.depth < ELEMENT_DEPTH && isElement(node) && isBlock(node, place)) {
      endRun()
      addBlock(node, placeIn(node, place), blocks)
    } else {
      run.push(node)
    }
  }
  endRun()
}

function placeIn(element: HtmlElement, around: Place): Place {
  const place = { ...around, depth: around.depth + 1, keepsLines: keepsLinesInside(element, around.keepsLines) }
  return strikesOut(element) ? { ...place, struck: true } : place
}

function isBlock(element: HtmlElement, { layout }: Place): boolean {
  return BLOCKS.has(element.tagName) || layout.wrappers.has(element) || isSignature(element)
}

function addBlock(element: HtmlElement, place: Place, blocks: RichMessageBlock[]): void {
  const { tagName, childNodes } = element
  if (isSignature(element)) addEnclosed('signature', element, place, blocks)
  else if (tagName === 'blockquote') addEnclosed('quote', element, place, blocks)
  else if (tagName === 'ul' || tagName === 'ol') addList(element, place, blocks)
  else if (tagName === 'table') addTable(element, place, blocks)
  else if (tagName === 'hr') add({ kind: 'rule' }, blocks)
  else if (tagName === 'p') add({ kind: 'paragraph', spans: spansOf(childNodes, place) }, blocks)
  else if (tagName === 'pre') add({ kind: 'paragraph', spans: spansOf(childNodes, place, true) }, blocks)
  else if (CONTAINERS.has(tagName) || place.layout.wrappers.has(element)) addBlocks(childNodes, place, blocks)
  else add({ kind: 'heading', level: headingLevel(tagName), spans: spansOf(childNodes, place) }, blocks)
}

function headingLevel(tagName: string): 1 | 2 | 3 {
  if (tagName === 'h1') return 1
  return tagName === 'h2' ? 2 : 3
}

function addEnclosed(kind: 'quote' | 'signature', element: HtmlElement, place: Place, blocks: RichMessageBlock[]) {
  if (place.quotes === QUOTE_DEPTH) {
    addBlocks(element.childNodes, place, blocks)
  } else {
    const enclosed: RichMessageBlock[] = []
    addBlocks(element.childNodes, { ...place, quotes: place.quotes + 1 }, enclosed)
    add({ kind, blocks: enclosed }, blocks)
  }
}

/**
 * What stands beside the items is read as well. Where the list's end is missing, that is the whole rest of the mail. Many mail
 * programs put a nested list beside the item that it belongs to, not into that.
 */
function addList(list: HtmlElement, place: Place, blocks: RichMessageBlock[]): void {
  const ordered = list.tagName === 'ol'
  const counter = new ListCounter((name) => attribute(list, name))
  let items: RichMessageSpan[][] | null = null
  let lastNumber = 0
  for (const { item, nodes } of partsOfList(list)) {
    if (!item) {
      const before = blocks.length
      addBlocks(nodes, place, blocks)
      if (blocks.length > before) items = null // it was more than white space between two items
      continue
    }
    const number = counter.count(attribute(item, 'value'))
    const spans = spansOf(nodes, placeIn(item, place))
    if (spans.length === 0) continue // it counts all the same
    if (ordered && number !== lastNumber + 1) items = null
    lastNumber = number
    if (!items) {
      items = []
      blocks.push({ kind: 'list', ordered, items, ...(ordered && countingFrom(number, counter)) })
    }
    items.push(spans)
  }
}

function countingFrom(start: number, { numbering }: ListCounter): Pick<RichMessageList, 'start' | 'numbering'> {
  return { ...(start !== 1 && { start }), ...(numbering && { numbering }) }
}

interface ListPart {
  /** Absent for what stands beside the items. */
  readonly item?: HtmlElement
  readonly nodes: HtmlNode[]
}

function partsOfList(list: HtmlElement): ListPart[] {
  const parts: ListPart[] = []
  for (const node of list.childNodes) {
    const last = parts.at(-1)
    const belongsToItem = isElement(node) ? ['ul', 'ol'].includes(node.tagName) : isBlank(node)
    if (isElement(node) && node.tagName === 'li') parts.push({ item: node, nodes: [...node.childNodes] })
    else if (last && (belongsToItem || !last.item)) last.nodes.push(node)
    else parts.push({ nodes: [node] })
  }
  return parts
}

function isBlank(node: HtmlNode): boolean {
  return !('value' in node) || node.value.trim() === ''
}

function addTable(table: HtmlElement, place: Place, blocks: RichMessageBlock[]): void {
  const rows = rowsOf(table)
  const captions = table.childNodes.filter((node) => isElement(node) && node.tagName === 'caption')
  if (place.layout.layoutTables.has(table)) {
    addBlocks(captions, place, blocks)
    for (const row of rows)
      for (const cell of cellsOf(row)) addBlocks(cell.childNodes, placeIn(cell, placeIn(row, place)), blocks)
    return
  }
  const cellRows = filledRows(rows.map((row) => ({ cells: cellsIn(row, placeIn(row, place)) })))
  if (cellRows.length > 0) {
    addBlocks(captions, place, blocks)
    blocks.push({ kind: 'table', rows: cellRows })
  } else {
    addBlocks(table.childNodes, { ...place, depth: place.depth + REREAD_LEVELS }, blocks)
  }
}

function cellsIn(row: HtmlElement, place: Place): RichMessageCell[] {
  return cellsOf(row).map((cell) => ({
    header: cell.tagName === 'th',
    spans: spansOf(cell.childNodes, placeIn(cell, place)),
    columns: spannedBy(cell, 'colspan'),
    rows: spannedBy(cell, 'rowspan'),
  }))
}

function spannedBy(cell: HtmlElement, name: 'colspan' | 'rowspan'): number {
  return Math.max(1, Number.parseInt(attribute(cell, name), 10) || 1)
}

function spansOf(nodes: readonly HtmlNode[], place: Place, preformatted = false): RichMessageSpan[] {
  return compactSpans(inlineSpans(nodes, place), preformatted)
}

function add(block: RichMessageBlock, blocks: RichMessageBlock[]): void {
  if (!isEmpty(block)) blocks.push(block)
}
