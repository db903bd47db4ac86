import { type HtmlElement, type HtmlNode, type HtmlParent, isElement, nodesBelow } from './html-tree.ts'
import { attribute, BLOCKS, saysSomething } from './rich-message-elements.ts'
import { isLine } from './typed-lines.ts'

/** The table's own rows, in order. */
export function rowsOf(table: HtmlElement): HtmlElement[] {
  const nodes = nodesBelow(table, ({ tagName }) => tagName !== 'table' && tagName !== 'tr')
  return nodes.filter(isElement).filter(({ tagName }) => tagName === 'tr')
}

export function cellsOf(row: HtmlElement): HtmlElement[] {
  return row.childNodes.filter(isElement).filter(({ tagName }) => tagName === 'td' || tagName === 'th')
}

const STRUCTURE = new Set(['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'ul', 'ol', 'blockquote'])
/** They become parts of a block themselves, and what they hold is read as lines. */
const PARTS = new Set('li caption thead tbody tfoot tr td th'.split(' '))

/** What elements do in this mail, as their names alone don't say. */
export interface MailLayout {
  /** Tables that only put its parts below or beside one another: what these hold needs blocks of its own. */
  readonly layoutTables: ReadonlySet<HtmlElement>
  /** Other elements than blocks that hold some all the same, such as marks and links around whole paragraphs. */
  readonly wrappers: ReadonlySet<HtmlElement>
}

/**
 * Found for the whole mail in one go, from the inside outwards. To look into each table anew would take a mail of tables
 * inside one another far too long.
 */
export function layoutOf(nodes: readonly HtmlNode[]): MailLayout {
  const elements = nodes.filter(isElement).reverse()
  const hasTables = elements.some(({ tagName }) => tagName === 'table')
  return { layoutTables: hasTables ? layoutTablesAmong(elements) : new Set(), wrappers: wrappersAmong(elements) }
}

function wrappersAmong(elements: readonly HtmlElement[]): Set<HtmlElement> {
  const wrappers = new Set<HtmlElement>()
  for (const element of elements) {
    const { tagName, parentNode } = element
    if (!parentNode || !isElement(parentNode) || !canWrap(parentNode)) continue
    if (BLOCKS.has(tagName) || wrappers.has(element)) wrappers.add(parentNode)
  }
  return wrappers
}

function canWrap(element: HtmlElement): boolean {
  const { tagName } = element
  return !BLOCKS.has(tagName) && !PARTS.has(tagName) && !/^\s*mailto:/i.test(attribute(element, 'href'))
}

function layoutTablesAmong(elements: readonly HtmlElement[]): Set<HtmlElement> {
  const layoutTables = new Set<HtmlElement>()
  const filled = new Set<HtmlParent | null>()
  const structured = new Set<HtmlParent | null>()
  const holdsParagraphs = new Set<HtmlParent | null>()
  for (const element of elements) {
    if (!filled.has(element) && !saysSomething(element) && !element.childNodes.some(saysSomething)) continue
    const { tagName, parentNode } = element
    filled.add(element).add(parentNode)
    let isStructure = structured.has(element) || STRUCTURE.has(tagName)
    const isParagraph = holdsParagraphs.has(element) || (tagName === 'p' && !isLine(element))
    if (tagName === 'table') {
      const hasColumns = !hasOneColumn(element, filled)
      const isLayout = hasColumns ? isStructure && hasOneRow(element, filled) : isStructure || isParagraph
      if (isLayout) layoutTables.add(element)
      isStructure ||= hasColumns || isLayout
    }
    if (isStructure) structured.add(parentNode)
    if (isParagraph) holdsParagraphs.add(parentNode)
  }
  return layoutTables
}

/** Empty cells only keep a distance. */
function hasOneColumn(table: HtmlElement, filled: ReadonlySet<HtmlParent | null>): boolean {
  return rowsOf(table).every((row) => cellsOf(row).filter((cell) => filled.has(cell)).length <= 1)
}

function hasOneRow(table: HtmlElement, filled: ReadonlySet<HtmlParent | null>): boolean {
  return rowsOf(table).filter((row) => filled.has(row)).length === 1
}
