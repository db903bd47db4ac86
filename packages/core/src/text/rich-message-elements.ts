import { FONT_SIZE, HIDDEN_STYLE, NO_FONT_SIZE } from './hidden-style.ts'
import type { HtmlElement, HtmlNode } from './html-tree.ts'

export function isElement(node: HtmlNode): node is HtmlElement {
  return 'tagName' in node
}

export function attribute(element: HtmlElement, name: string): string {
  return element.attrs.find((attr) => attr.name.toLowerCase() === name)?.value ?? ''
}

/** Elements whose inside is no text of the message. */
const DISCARDED = new Set(
  (
    'head script style title noscript template svg canvas form input button select option textarea ' +
    'object embed iframe audio video source meta link'
  ).split(' '),
)

export function isHidden(element: HtmlElement): boolean {
  if (element.attrs.length === 0) return DISCARDED.has(element.tagName) // most elements, so worth the line
  return (
    DISCARDED.has(element.tagName) ||
    element.attrs.some((attr) => attr.name.toLowerCase() === 'hidden') ||
    attribute(element, 'aria-hidden').toLowerCase() === 'true' ||
    HIDDEN_STYLE.test(attribute(element, 'style'))
  )
}

/** Whether text shows that stands in the element itself, when text around the element does or doesn't. */
export function showsText(element: HtmlElement, around: boolean): boolean {
  const style = attribute(element, 'style')
  if (style === '') return around
  return around ? !NO_FONT_SIZE.test(style) : FONT_SIZE.test(style)
}

/** The word alone or between hyphens and underscores: `gmail_signature`, `moz-signature`, but not `signatures`. */
const SIGNATURE = /(?:^|[\s_-])(?:gmail|moz)?signature(?=$|[\s_-])/i

export function isSignature(element: HtmlElement): boolean {
  return SIGNATURE.test(`${attribute(element, 'class')} ${attribute(element, 'id')}`)
}
