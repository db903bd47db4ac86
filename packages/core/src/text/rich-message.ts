import { type HtmlElement, type HtmlNode, type HtmlParent, isElement, nodesBelow } from './html-tree.ts'
import { nameLinkedPictures } from './linked-pictures.ts'
import { ListCounter } from './list-numbers.ts'
import { END_IS_MISSING, firstPart } from './long-mail.ts'
import { QUOTE_DEPTH, withoutEndlessAddresses } from './rich-message-blocks.ts'
import { attribute, BLOCKS, CONTAINERS, isQuote, isSignature, saysSomething } from './rich-message-elements.ts'
import { filledRows } from './rich-message-grid.ts'
import { hasOwnLine, LineWriter, type Style, styleInside } from './rich-message-inline.ts'
import { compactSpans } from './rich-message-spans.ts'
import { cellsOf, layoutOf, type MailLayout, rowsOf } from './rich-message-tables.ts'
import type {
  RichMessageBlock,
  RichMessageBody,
  RichMessageCell,
  RichMessageList,
  RichMessageSpan,
} from './rich-message-types.ts'
import { BlockWriter } from './rich-message-writer.ts'
import { isLine } from './typed-lines.ts'
import { visibleTree } from './visible-tree.ts'

/**
 * What a sender's HTML says, without its markup, or undefined when it says nothing. The store keeps this in place of the HTML,
 * so a change here shows only in mail that is fetched from then on.
 */
export function richMessageBody(html: string): RichMessageBody | undefined {
  if (html.trim() === '') return undefined
  const part = firstPart(html)
  const root = visibleTree(part.html)
  const nodes = nodesBelow(root)
  const blocks = nodes.some(saysSomething) ? blocksIn(root, nodes) : []
  if (part.isCut) blocks.push({ kind: 'paragraph', spans: [{ kind: 'text', text: END_IS_MISSING, italic: true }] })
  return blocks.length > 0 ? { version: 1, blocks } : undefined
}

/** Of a mail that shows nothing: what it hides, and where its pictures lead. */
export function hiddenMessageBody(html: string): RichMessageBody {
  return { version: 1, blocks: blocksIn(visibleTree(firstPart(html).html, true)) }
}

function blocksIn(root: HtmlParent, nodes = nodesBelow(root)): RichMessageBlock[] {
  const place = { depth: 0, quotes: 0, style: { keepsLines: false }, layout: layoutOf(nodes) }
  nameLinkedPictures(nodes) // a column of pictures makes no table
  return withoutEndlessAddresses(blocksOf(root.childNodes, place))
}

/** Where an element stands. */
interface Place {
  readonly depth: number
  /** How many quotes and signatures are around it. */
  readonly quotes: number
  readonly style: Style
  readonly layout: MailLayout
}

/** Mail may nest without end. Deeper elements are read as text in place, deeper quotes as part of the one around them. */
const ELEMENT_DEPTH = 500

function blocksOf(nodes: readonly HtmlNode[], place: Place): RichMessageBlock[] {
  const writer = new BlockWriter()
  addNodes(nodes, place, writer)
  writer.endParagraph()
  return writer.blocks
}

/** All levels write into one list: handing lists up would copy the same blocks once a level. */
function addNodes(nodes: readonly HtmlNode[], place: Place, writer: BlockWriter): void {
  for (const node of nodes) {
    if (place.depth < ELEMENT_DEPTH && isElement(node) && isBlock(node, place)) {
      addBlock(node, placeIn(node, place), writer)
    } else {
      writer.write(node, place.style)
    }
  }
}

function placeIn(element: HtmlElement, around: Place): Place {
  return { ...around, depth: around.depth + 1, style: styleInside(element, around.style) }
}

function isBlock(element: HtmlElement, { layout }: Place): boolean {
  return BLOCKS.has(element.tagName) || layout.wrappers.has(element) || isSignature(element)
}

function addBlock(element: HtmlElement, place: Place, writer: BlockWriter): void {
  const { tagName, childNodes } = element
  if (isSignature(element)) addEnclosed('signature', element, place, writer)
  else if (place.layout.wrappers.has(element) && !hasOwnLine(element)) addNodes(childNodes, place, writer)
  else if (place.layout.wrappers.has(element) || isLine(element)) addLine(element, place, writer)
  else if (isQuote(element)) addEnclosed('quote', element, place, writer)
  else if (CONTAINERS.has(tagName) || tagName === 'blockquote') addApart(childNodes, place, writer)
  else if (tagName === 'ul' || tagName === 'ol') addList(element, place, writer)
  else if (tagName === 'table') addTable(element, place, writer)
  else if (tagName === 'hr') writer.add({ kind: 'rule' })
  else if (tagName === 'p') writer.add({ kind: 'paragraph', spans: spansOf(childNodes, place) })
  else if (tagName === 'pre') writer.add({ kind: 'paragraph', spans: spansOf(childNodes, place, true) })
  else writer.add({ kind: 'heading', level: headingLevel(tagName), spans: spansOf(childNodes, place) })
}

function addLine({ childNodes }: HtmlElement, place: Place, writer: BlockWriter): void {
  const isEmpty = childNodes.every((node) => !isElement(node) && !saysSomething(node))
  if (isEmpty) writer.endParagraph() // it was there to keep a distance
  writer.startLine(place.style)
  addNodes(childNodes, place, writer)
  writer.startLine(place.style)
}

function addApart(nodes: readonly HtmlNode[], place: Place, writer: BlockWriter): void {
  writer.endParagraph()
  addNodes(nodes, place, writer)
  writer.endParagraph()
}

function headingLevel(tagName: string): 1 | 2 | 3 {
  if (tagName === 'h1') return 1
  return tagName === 'h2' ? 2 : 3
}

function addEnclosed(
  kind: 'quote' | 'signature',
  { childNodes }: HtmlElement,
  place: Place,
  writer: BlockWriter,
): void {
  if (place.quotes === QUOTE_DEPTH) addApart(childNodes, place, writer)
  else writer.add({ kind, blocks: blocksOf(childNodes, { ...place, quotes: place.quotes + 1 }) })
}

/**
 * What stands beside the items is read as well. Where the list's end is missing, that is the whole rest of the mail. Many mail
 * programs put a nested list beside the item that it belongs to, not into that.
 */
function addList(list: HtmlElement, place: Place, writer: BlockWriter): void {
  const ordered = list.tagName === 'ol'
  const counter = new ListCounter((name) => attribute(list, name))
  let items: RichMessageSpan[][] | null = null
  let lastNumber = 0
  writer.endParagraph()
  for (const { item, nodes } of partsOfList(list)) {
    if (!item) {
      const before = writer.blocks.length
      addApart(nodes, place, writer)
      if (writer.blocks.length > before) items = null // it was more than white space between two items
      continue
    }
    const number = counter.count(attribute(item, 'value'))
    const spans = spansOf(nodes, placeIn(item, place))
    if (spans.length === 0) continue // it counts all the same
    if (ordered && number !== lastNumber + 1) items = null
    lastNumber = number
    if (items) {
      items.push(spans)
    } else {
      items = [spans]
      writer.add({ kind: 'list', ordered, items, ...(ordered && countingFrom(number, counter)) })
    }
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
    const belongsToItem = isElement(node) ? ['ul', 'ol'].includes(node.tagName) : !saysSomething(node)
    if (isElement(node) && node.tagName === 'li') parts.push({ item: node, nodes: [...node.childNodes] })
    else if (last && (belongsToItem || !last.item)) last.nodes.push(node)
    else parts.push({ nodes: [node] })
  }
  return parts
}

function addTable(table: HtmlElement, place: Place, writer: BlockWriter): void {
  const rows = rowsOf(table)
  const captions = table.childNodes.filter(({ nodeName }) => nodeName === 'caption')
  addApart(captions, place, writer)
  if (place.layout.layoutTables.has(table)) {
    for (const row of rows) {
      for (const cell of cellsOf(row)) addApart(cell.childNodes, placeIn(cell, placeIn(row, place)), writer)
    }
    return
  }
  const cellRows = filledRows(rows.map((row) => ({ cells: cellsIn(row, placeIn(row, place)) })))
  if (cellRows.length > 0) writer.add({ kind: 'table', rows: cellRows })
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
  return compactSpans(new LineWriter().write(nodes, place.style).spans, preformatted)
}
