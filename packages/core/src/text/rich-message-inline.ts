import { type HtmlElement, type HtmlNode, isElement } from './html-tree.ts'
import { isBlank } from './legible-text.ts'
import { ListCounter } from './list-numbers.ts'
import { addressBehind } from './mail-link.ts'
import { raisedText } from './raised-text.ts'
import { attribute, BLOCKS, imageOf, keepsLinesInside, strikesOut, webAddress } from './rich-message-elements.ts'
import { HARD_BREAK } from './rich-message-spans.ts'
import type { RichMessageSpan } from './rich-message-types.ts'

/** What a text has from the elements around it. */
export interface Style {
  readonly bold?: true
  readonly italic?: true
  readonly struck?: true
  readonly isRaised?: true
  readonly href?: string
  readonly keepsLines: boolean
}

/** Elements that stand on lines of their own. */
const ON_OWN_LINES = new Set([
  ...BLOCKS,
  ...'li tr td th caption dl dt dd nav figure figcaption fieldset legend details summary'.split(' '),
])

/** An address is said in a few spans. Links inside one another would else have the same words read at each level. */
const ADDRESS_SPANS = 20

type Step =
  | { readonly node: HtmlNode; readonly style: Style }
  | { readonly endOf: HtmlElement; readonly style: Style; readonly spansBefore: number }

/** Turns nodes into lines of text, links and images, still with the white space of the source. */
export class LineWriter {
  readonly spans: RichMessageSpan[] = []
  /** Before which spans a line ended that shows nothing. */
  readonly blankLines: number[] = []
  #line: Line = 'new'
  /** Of an item of which nothing has been read yet. */
  #itemMark = ''
  #counters?: Map<HtmlElement, ListCounter>

  write(nodes: readonly HtmlNode[], around: Style): this {
    // A list of steps in place of recursion: what lies inside a cell may be nested without end.
    const steps: Step[] = []
    const enter = (children: readonly HtmlNode[], style: Style) => {
      for (let index = children.length - 1; index >= 0; index--) steps.push({ node: children[index], style })
    }
    enter(nodes, around)
    for (let step = steps.pop(); step; step = steps.pop()) {
      const { style } = step
      if ('endOf' in step) {
        this.#endElement(step.endOf, step.spansBefore, style)
      } else if (!isElement(step.node)) {
        if ('value' in step.node) this.#addText(step.node.value, style)
      } else {
        this.#startElement(step.node, style)
        steps.push({ endOf: step.node, style, spansBefore: this.spans.length })
        enter(step.node.childNodes, styleInside(step.node, style))
      }
    }
    return this
  }

  /** What follows begins a line. */
  startLine(style: Style): void {
    if (this.#line !== 'new') this.#breakLine(style)
  }

  #addText(written: string, style: Style): void {
    const text = style.isRaised ? raisedText(written) : written
    if (text.trim() !== '') this.#addItemMark()
    if (style.keepsLines && text.includes('\n')) {
      this.spans.push(styledText(text.replaceAll('\n', HARD_BREAK), style))
      this.#line = lineOf(text.slice(text.lastIndexOf('\n')))
    } else {
      this.#add(styledText(text, style), lineOf(text))
    }
  }

  #startElement(element: HtmlElement, style: Style): void {
    // Without this the last word before a nested list and the first word in it would run together.
    if (hasOwnLine(element)) this.startLine(style)
    if (element.tagName === 'li') this.#itemMark = this.#markOf(element)
    if (element.tagName === 'br') this.#breakLine(style)
    if (element.tagName === 'img') this.#addImage(element, style)
    if (this.#isBesideLink(webAddress(element))) this.spans.push(styledText(' ', style))
  }

  /** Two buttons that only their look keeps apart would read as one word. Some programs write one link in pieces. */
  #isBesideLink(address: string): boolean {
    const last = this.spans.at(-1)
    return address !== '' && this.#line === 'written' && last?.kind === 'link' && last.href !== address
  }

  #endElement(element: HtmlElement, spansBefore: number, style: Style): void {
    if (element.tagName === 'li') this.#itemMark = ''
    if (element.tagName === 'a') this.#addAddress(element, spansBefore, style)
    if (hasOwnLine(element)) this.startLine(style)
    // The rows of a table in a cell stand a blank line apart.
    if (element.tagName === 'tr' && this.spans.length > spansBefore) this.#breakLine(style)
  }

  #add(span: RichMessageSpan, line: Line = 'written'): void {
    this.spans.push(span)
    if (this.#line === 'new' || line === 'written') this.#line = line
  }

  #breakLine(style: Style): void {
    if (this.#line !== 'written') this.blankLines.push(this.spans.length)
    this.spans.push(styledText(HARD_BREAK, style))
    this.#line = 'new'
  }

  #addItemMark(): void {
    if (this.#itemMark !== '') this.spans.push({ kind: 'text', text: `${this.#itemMark} ` })
    this.#itemMark = ''
  }

  #markOf(item: HtmlElement): string {
    const list = item.parentNode
    if (!list || !isElement(list) || list.tagName !== 'ol') return '•'
    this.#counters ??= new Map()
    const counter = this.#counters.get(list) ?? new ListCounter((name) => attribute(list, name))
    this.#counters.set(list, counter)
    return counter.mark(attribute(item, 'value'))
  }

  #addAddress(link: HtmlElement, spansBefore: number, style: Style): void {
    const inside = this.spans.slice(Math.max(spansBefore, this.spans.length - ADDRESS_SPANS))
    const words = inside.map((span) => (span.kind === 'image' ? span.alt : span.text)).join('')
    const address = words.trim() && addressBehind(words, attribute(link, 'href'))
    if (address) this.#add(styledText(/\s$/.test(words) ? `${address} ` : address, style))
  }

  #addImage(element: HtmlElement, style: Style): void {
    const { alt, contentId } = imageOf(element)
    if (contentId + alt !== '') this.#addItemMark()
    if (contentId !== '') this.#add({ kind: 'image', alt, contentId, ...(style.href && { href: style.href }) })
    else if (alt !== '') this.#add(styledText(alt, style))
  }
}

/** A no-break space, or a letter without width, keeps a line open that a sender left empty. */
type Line = 'new' | 'blank' | 'written'

function lineOf(text: string): Line {
  if (!isBlank(text)) return 'written'
  return /[^ \t\r\n\f]/.test(text) ? 'blank' : 'new'
}

/**
 * Puts an inline element on lines of its own. Figures and their labels are often spans below one another, or stand at both ends
 * of a line: "Room 3" and "12.00" must not read as "Room 312.00".
 */
const OWN_LINE = /display\s*:\s*block|float\s*:\s*right/i

export function hasOwnLine(element: HtmlElement): boolean {
  return ON_OWN_LINES.has(element.tagName) || OWN_LINE.test(attribute(element, 'style'))
}

const RAISED = /vertical-align\s*:\s*super/i

/** The style of a cell or a paragraph raises nothing in it. */
function raises(element: HtmlElement): boolean {
  return element.tagName === 'sup' || (RAISED.test(attribute(element, 'style')) && !hasOwnLine(element))
}

/** Google Docs puts a `<b>` around all that is copied out of it. */
const NOT_BOLD = /font-weight\s*:\s*(?:normal|[1-4]00)/i

export function styleInside(element: HtmlElement, around: Style): Style {
  const keepsLines = keepsLinesInside(element, around.keepsLines)
  let style = keepsLines === around.keepsLines ? around : { ...around, keepsLines }
  if (!style.struck && strikesOut(element)) style = { ...style, struck: true }
  if (!style.isRaised && raises(element)) style = { ...style, isRaised: true }
  switch (element.tagName) {
    case 'b':
    case 'strong':
      return NOT_BOLD.test(attribute(element, 'style')) ? style : { ...style, bold: true }
    case 'i':
    case 'em':
      return { ...style, italic: true }
    case 'a': {
      const href = webAddress(element)
      return href ? { ...style, href } : style
    }
    default:
      return style
  }
}

function styledText(text: string, { bold, italic, struck, href }: Style): RichMessageSpan {
  if (!bold && !italic && !struck && !href) return { kind: 'text', text }
  const stress = { ...(bold && { bold }), ...(italic && { italic }), ...(struck && { struck }) }
  return href ? { kind: 'link', text, href, ...stress } : { kind: 'text', text, ...stress }
}
