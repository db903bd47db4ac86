import type { HtmlElement, HtmlNode, HtmlParent } from './html-tree.ts'
import { BLOCKS, imageOf, isElement } from './rich-message-elements.ts'
import { isLine } from './typed-lines.ts'

/** The table's own rows, in order. */
export function rowsOf(table: HtmlElement): HtmlElement[] {
  return elementsBelow(table, 'tr', ({ tagName }) => tagName !== 'table')
}

export function cellsOf(row: HtmlElement): HtmlElement[] {
  return row.childNodes.filter(isElement).filter(({ tagName }) => tagName === 'td' || tagName === 'th')
}

/** The elements of that name, in order. Only those that `isOpen` accepts are looked into. */
export function elementsBelow(
  parent: HtmlParent,
  tagName: string,
  isOpen: (element: HtmlElement) => boolean = () => true,
): HtmlElement[] {
  const found: HtmlElement[] = []
  const steps: HtmlNode[] = []
  const enter = ({ childNodes }: HtmlParent) => {
    for (let index = childNodes.length - 1; index >= 0; index--) steps.push(childNodes[index])
  }
  enter(parent)
  for (let node = steps.pop(); node; node = steps.pop()) {
    if (!isElement(node)) continue
    if (node.tagName === tagName) found.push(node)
    else if (isOpen(node)) enter(node)
  }
  return found
}

const STRUCTURE = new Set(['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'ul', 'ol', 'blockquote'])
const WRAPPERS = new Set(['b', 'strong', 'i', 'em', 'u', 'font', 'span', 's', 'strike', 'del', 'ins'])

/** What elements do in this mail, as their names alone don't say. */
export interface MailLayout {
  /** Tables that only put its parts below or beside one another: what these hold needs blocks of its own. */
  readonly layoutTables: ReadonlySet<HtmlElement>
  /** Elements for a few words, which some mail programs put around whole paragraphs, lists and tables. */
  readonly wrappers: ReadonlySet<HtmlElement>
}

/**
 * Found for the whole mail in one go, from the inside outwards. To look into each table anew would take a mail of tables
 * inside one another far too long.
 */
export function layoutOf(root: HtmlParent): MailLayout {
  const elements = elementsIn(root).reverse()
  const hasTables = elements.some(({ tagName }) => tagName === 'table')
  return { layoutTables: hasTables ? layoutTablesAmong(elements) : new Set(), wrappers: wrappersAmong(elements) }
}

function wrappersAmong(elements: readonly HtmlElement[]): Set<HtmlElement> {
  const wrappers = new Set<HtmlElement>()
  for (const element of elements) {
    const { tagName, parentNode } = element
    if (!parentNode || !isElement(parentNode) || !WRAPPERS.has(parentNode.tagName)) continue
    if (BLOCKS.has(tagName) || wrappers.has(element)) wrappers.add(parentNode)
  }
  return wrappers
}

function layoutTablesAmong(elements: readonly HtmlElement[]): Set<HtmlElement> {
  const layoutTables = new Set<HtmlElement>()
  const filled = new Set<HtmlParent | null>()
  const structured = new Set<HtmlParent | null>()
  const holdsParagraphs = new Set<HtmlParent | null>()
  for (const element of elements) {
    if (!filled.has(element) && !hasContentOfItsOwn(element)) continue
    const { tagName, parentNode } = element
    filled.add(element).add(parentNode)
    let isStructure = structured.has(element) || STRUCTURE.has(tagName)
    const isParagraph = holdsParagraphs.has(element) || (tagName === 'p' && !isLine(element))
    if (tagName === 'table') {
      const hasColumns = !hasOneColumn(element, filled)
      const isLayout = hasColumns ? isStructure && hasOneRow(element, filled) : isStructure || isParagraph
      if (isLayout) layoutTables.add(element)
      isStructure ||= hasColumns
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

function hasContentOfItsOwn(element: HtmlElement): boolean {
  if (element.tagName === 'img') {
    const { alt, contentId } = imageOf(element)
    return alt !== '' || contentId !== ''
  }
  return element.childNodes.some((node) => 'value' in node && node.value.trim() !== '')
}

/** Every element before those inside it. */
function elementsIn(root: HtmlParent): HtmlElement[] {
  const found: HtmlElement[] = []
  const steps: HtmlNode[] = [...root.childNodes]
  for (let node = steps.pop(); node; node = steps.pop()) {
    if (!isElement(node)) continue
    found.push(node)
    for (const child of node.childNodes) steps.push(child)
  }
  return found
}
