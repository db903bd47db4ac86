import { type HtmlElement, type HtmlNode, isElement } from './html-tree.ts'
import { isBlank } from './legible-text.ts'
import { normaliseContentId } from './rich-message-images.ts'

/** Elements without a block of their own: what they hold stands among the blocks around them. */
export const CONTAINERS = new Set(
  'html body main article section aside header footer address center div form'.split(' '),
)
export const BLOCKS = new Set([...CONTAINERS, ...'h1 h2 h3 h4 h5 h6 p pre ul ol table blockquote hr'.split(' ')])

export function attribute(element: HtmlElement, name: string): string {
  return element.attrs.find((attr) => attr.name.toLowerCase() === name)?.value ?? ''
}

/**
 * What can be shown of an image: the part of the mail that it names, or else its words. An address outside would tell the
 * sender that the mail was read.
 */
export function imageOf(element: HtmlElement): { readonly alt: string; readonly contentId: string } {
  const source = attribute(element, 'src').trim()
  return {
    alt: attribute(element, 'alt').trim(),
    contentId: /^cid:/i.test(source) ? normaliseContentId(source) : '',
  }
}

/** Text, or a picture that is shown or read by its words. */
export function saysSomething(node: HtmlNode): boolean {
  if (!isElement(node)) return 'value' in node && !isBlank(node.value)
  if (node.tagName !== 'img') return false
  const { alt, contentId } = imageOf(node)
  return alt !== '' || contentId !== ''
}

/** The web page that a link opens, or ''. Written as browsers read it: words behind a space would pass for the mail's own. */
export function webAddress(element: HtmlElement): string {
  if (element.tagName !== 'a') return ''
  const address = attribute(element, 'href')
    .trim()
    .replace(/[\t\n\r]/g, '')
    .replace(/\s/g, encodeURIComponent)
  return /^https?:\/\//i.test(address) ? address : ''
}

/** Strikes out what it holds. So does `<s>`, but many mail programs write this. */
const STRUCK = /text-decoration(?:-line)?\s*:[^;:"]*line-through/i

export function strikesOut(element: HtmlElement): boolean {
  return ['s', 'strike', 'del'].includes(element.tagName) || STRUCK.test(attribute(element, 'style'))
}

/** What browsers write when somebody indents their own words. The quotes of mail programs look or are named otherwise. */
const INDENTED = /^\s*margin:(?:\s*(?:0|0px|40px)){4};\s*border:\s*none;\s*padding:\s*0(?:px)?;?\s*$/i

export function isQuote(element: HtmlElement): boolean {
  if (element.tagName !== 'blockquote') return false
  const isNamed = element.attrs.some(({ name, value }) => name !== 'style' && value !== '')
  return isNamed || !INDENTED.test(attribute(element, 'style'))
}

const WHITE_SPACE = /white-space\s*:\s*(pre|normal|nowrap)/i

/** Whether line feeds in the element's text break its lines. Elsewhere they are mere spaces. */
export function keepsLinesInside(element: HtmlElement, around: boolean): boolean {
  const whiteSpace = WHITE_SPACE.exec(attribute(element, 'style'))?.[1].toLowerCase()
  if (whiteSpace !== undefined) return whiteSpace === 'pre'
  return around || element.tagName === 'pre'
}

/**
 * The word alone or between hyphens and underscores: `gmail_signature`, `moz-signature`, but not `signatures`. Gmail's prefix is
 * only the "--" above one.
 */
const SIGNATURE = /(?:^|[\s_-])(?:gmail|moz)?signature(?=$|[\s_-])(?!_prefix)/i

export function isSignature(element: HtmlElement): boolean {
  return element.attrs.length > 0 && SIGNATURE.test(`${attribute(element, 'class')} ${attribute(element, 'id')}`)
}
