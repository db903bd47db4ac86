import type { HtmlElement, HtmlNode, HtmlParent } from './html-tree.ts'
import { imageOf, isElement } from './rich-message-elements.ts'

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
  /** Tables that only put its parts below or beside one another, and hold headings, lists or tables of several columns. */
  readonly layoutTables: ReadonlySet<HtmlElement>
  /** Elements for a few words, which some mail programs put around headings, lists and tables. */
  readonly wrappers: ReadonlySet<HtmlElement>
}

/**
 * Found for the whole mail in one go, from the inside outwards. To look into each table anew would take a mail of tables
 * inside one another far too long.
 */
export function layoutOf(root: HtmlParent): MailLayout {
  const layoutTables = new Set<HtmlElement>()
  const wrappers = new Set<HtmlElement>()
  const filled = new Set<HtmlParent | null>()
  const structured = new Set<HtmlParent | null>()
  const holdsBlocks = new Set<HtmlParent | null>()
  for (const element of elementsIn(root).reverse()) {
    if (!filled.has(element) && !hasContentOfItsOwn(element)) continue
    const { tagName, parentNode } = element
    filled.add(element).add(parentNode)
    let isStructure = structured.has(element) || STRUCTURE.has(tagName)
    if (tagName === 'table') {
      const hasColumns = !hasOneColumn(element, filled)
      if (isStructure && (!hasColumns || hasOneRow(element, filled))) layoutTables.add(element)
      isStructure ||= hasColumns
    }
    if (isStructure) structured.add(parentNode)
    if (holdsBlocks.has(element) && WRAPPERS.has(tagName)) wrappers.add(element)
    if (holdsBlocks.has(element) || STRUCTURE.has(tagName) || tagName === 'table') holdsBlocks.add(parentNode)
  }
  return { layoutTables, wrappers }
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
