import { type HtmlElement, type HtmlParent, parseFragment } from './html-tree.ts'
import { attribute, isElement } from './rich-message-elements.ts'
import { BUTTON_PARTS, FONT_SIZE, HIDDEN_FROM_OUTLOOK, HIDDEN_STYLE, NO_FONT_SIZE } from './style-patterns.ts'

/** A sender's HTML without comments and without what the sender hides from the reader. */
export function visibleTree(html: string): HtmlParent {
  const root = parseFragment(html)
  const steps: { readonly parent: HtmlParent; readonly showsText: boolean }[] = [{ parent: root, showsText: true }]
  for (let step = steps.pop(); step; step = steps.pop()) {
    const { parent, showsText } = step
    parent.childNodes = parent.childNodes.filter((node) => {
      if (isElement(node)) return !isHidden(node)
      return 'value' in node && (showsText || node.value.trim() === '')
    })
    for (const node of parent.childNodes) {
      if (isElement(node)) steps.push({ parent: node, showsText: showsTextInside(node, showsText) })
    }
  }
  return root
}

/** Elements whose inside is no text of the message. */
const DISCARDED = new Set(
  (
    'head script style title noscript template svg canvas form input button select option textarea ' +
    'object embed iframe audio video source meta link'
  ).split(' '),
)

function isHidden(element: HtmlElement): boolean {
  if (element.attrs.length === 0) return DISCARDED.has(element.tagName) // most elements, so worth the line
  const style = attribute(element, 'style')
  return (
    DISCARDED.has(element.tagName) ||
    element.attrs.some((attr) => attr.name.toLowerCase() === 'hidden') ||
    attribute(element, 'aria-hidden').toLowerCase() === 'true' ||
    HIDDEN_STYLE.test(style) ||
    (HIDDEN_FROM_OUTLOOK.test(style) && !BUTTON_PARTS.has(element.tagName))
  )
}

function showsTextInside(element: HtmlElement, around: boolean): boolean {
  if (element.attrs.length === 0) return around
  const style = attribute(element, 'style')
  return around ? !NO_FONT_SIZE.test(style) : FONT_SIZE.test(style)
}
