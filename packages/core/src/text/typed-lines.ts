import type { HtmlElement } from './html-tree.ts'
import { attribute } from './rich-message-elements.ts'

/** Classes that mail programs give to the lines that somebody types. Any other may come with room around it. */
const TYPED = /gmail_|elementToProof|ContentPasted|Mso[A-Z]|^$/

const COLUMN = /float\s*:\s*[lr]|display\s*:\s*(?:inline-|table|flex|grid)/i

/**
 * Whether the element is a line of a paragraph: a browser shows it right below the one before it. So most mail programs write
 * what is typed, and an empty line parts two paragraphs.
 */
export function isLine(element: HtmlElement): boolean {
  const { tagName, attrs } = element
  if (attrs.length === 0 || (tagName !== 'div' && tagName !== 'p')) return tagName === 'div'
  const names = attribute(element, 'class')
  const style = attribute(element, 'style')
  const isTyped = names.split(/\s+/).every((name) => TYPED.test(name))
  return isTyped && !COLUMN.test(style) && !leavesRoom(style, tagName === 'p' && !names.includes('Mso'))
}

const ROOM = /(?:^|;)\s*(margin|padding)(?:-(top|bottom))?\s*:([^;]+)/g

/** `hasMargins` says whether a browser leaves room above and below the element by itself. */
function leavesRoom(style: string, hasMargins: boolean): boolean {
  const room = new Map([['margin top', hasMargins]]).set('margin bottom', hasMargins)
  for (const [, property, side, value] of style.toLowerCase().matchAll(ROOM)) {
    const lengths = value.trim().split(/\s+/)
    const [top, , bottom = top] = lengths.map((length) => Number.parseFloat(length) > 0.1) // Word writes .0001pt for none
    if (side !== 'bottom') room.set(`${property} top`, top)
    if (side !== 'top') room.set(`${property} bottom`, side ? top : bottom)
  }
  return [...room.values()].includes(true)
}
