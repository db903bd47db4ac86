import { type HtmlElement, type HtmlNode, type HtmlParent, isElement, nodesBelow, parseFragment } from './html-tree.ts'
import { attribute } from './rich-message-elements.ts'

/** A sender's HTML without comments and, unless asked for, without what the sender hides from the reader. */
export function visibleTree(html: string, withHidden = false): HtmlParent {
  const root = parseFragment(html)
  const steps: Step[] = [{ parent: root, showsText: true, isInLink: false }]
  for (let step = steps.pop(); step; step = steps.pop()) {
    const { parent, showsText, isInLink } = step
    const isSeen = (node: HtmlNode) => {
      if (isElement(node)) return !isDiscarded(node, isInLink) && (withHidden || !isHidden(node))
      return 'value' in node && (showsText || withHidden || node.value.trim() === '')
    }
    if (!parent.childNodes.every(isSeen)) parent.childNodes = parent.childNodes.filter(isSeen)
    for (const node of parent.childNodes) {
      if (!isElement(node)) continue
      steps.push({
        parent: node,
        showsText: showsTextInside(node, showsText),
        isInLink: isInLink || node.tagName === 'a' || node.tagName === 'button', // that one has a link in it
      })
    }
  }
  return root
}

interface Step {
  readonly parent: HtmlParent
  readonly showsText: boolean
  readonly isInLink: boolean
}

/** Elements whose inside is no text of the message. */
const DISCARDED = new Set(
  (
    'head script style title noscript template svg canvas input select option textarea ' +
    'object embed iframe audio video source meta link'
  ).split(' '),
)

/** A button is read where it belongs to a link. Any other one does nothing here. */
function isDiscarded(element: HtmlElement, isInLink: boolean): boolean {
  if (element.tagName !== 'button') return DISCARDED.has(element.tagName)
  return !isInLink && !nodesBelow(element).some((node) => isElement(node) && node.tagName === 'a')
}

/**
 * Declarations by which senders hide an element with all that is in it: preheaders, tracking words. Any opacity that
 * begins with 0 counts, faint text included, but not that of a background or a border (`--tw-bg-opacity`).
 */
const HIDDEN_STYLE =
  /display\s*:\s*none|visibility\s*:\s*hidden|(?<!-)opacity\s*:\s*0(?!\d)|max-height\s*:\s*0(?![\d.]*[1-9])/i

/** Hides an element from Outlook alone. Only preheaders have it to be hidden from everybody. */
const HIDDEN_FROM_OUTLOOK = /mso-hide\s*:\s*all/i

/** What buttons are made of. Senders draw them for Outlook in a way of its own, and everybody else needs the link. */
const BUTTON_PARTS: ReadonlySet<string> = new Set(['a', 'table', 'tr', 'td', 'th'])

/**
 * A font size of zero hides text, but neither images nor text that has a size of its own again. Page builders set it on
 * every wrapper, to close the gaps between columns: taken for hidden, the whole mail would be gone.
 */
const NO_FONT_SIZE = /font-size\s*:\s*0(?![\d.]*[1-9])/i
const FONT_SIZE = /font(?:-size)?\s*:(?!\s*0(?![\d.]*[1-9]))/i

function isHidden(element: HtmlElement): boolean {
  if (element.attrs.length === 0) return false // most elements, so worth the line
  const style = attribute(element, 'style')
  return (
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
