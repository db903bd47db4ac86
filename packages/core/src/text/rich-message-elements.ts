import { FONT_SIZE, HIDDEN_FROM_OUTLOOK, HIDDEN_STYLE, NO_FONT_SIZE } from './hidden-style.ts'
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
  const style = attribute(element, 'style')
  return (
    DISCARDED.has(element.tagName) ||
    element.attrs.some((attr) => attr.name.toLowerCase() === 'hidden') ||
    attribute(element, 'aria-hidden').toLowerCase() === 'true' ||
    HIDDEN_STYLE.test(style) ||
    (element.tagName !== 'a' && HIDDEN_FROM_OUTLOOK.test(style))
  )
}

/** How text shows, by the elements around it. */
export interface TextLook {
  readonly isShown: boolean
  /** Line feeds break its lines. Elsewhere they are mere spaces. */
  readonly keepsLines: boolean
}

const WHITE_SPACE = /white-space\s*:\s*(pre|normal|nowrap)/i

export function lookInside(element: HtmlElement, around: TextLook): TextLook {
  const style = attribute(element, 'style')
  const isShown = around.isShown ? !NO_FONT_SIZE.test(style) : FONT_SIZE.test(style)
  const whiteSpace = WHITE_SPACE.exec(style)?.[1].toLowerCase() ?? (element.tagName === 'pre' ? 'pre' : null)
  const keepsLines = whiteSpace === null ? around.keepsLines : whiteSpace === 'pre'
  return isShown === around.isShown && keepsLines === around.keepsLines ? around : { isShown, keepsLines }
}

/** The word alone or between hyphens and underscores: `gmail_signature`, `moz-signature`, but not `signatures`. */
const SIGNATURE = /(?:^|[\s_-])(?:gmail|moz)?signature(?=$|[\s_-])/i

export function isSignature(element: HtmlElement): boolean {
  return SIGNATURE.test(`${attribute(element, 'class')} ${attribute(element, 'id')}`)
}
