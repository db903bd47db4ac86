import { type HtmlElement, type HtmlParent, parseDocument } from './html-tree.ts'

/**
 * Where the body's start tag ends in a document's source, or null when the source has no such tag. Only a parser can
 * tell: the letters of a body tag may also stand in a comment, a style sheet or another tag's attribute.
 */
export function bodyStartTagEnd(html: string): number | null {
  const root = childNamed(parseDocument(html), 'html')
  const body = root && childNamed(root, 'body')
  return body?.sourceCodeLocation?.startTag?.endOffset ?? null
}

function childNamed(parent: HtmlParent, tagName: string): HtmlElement | undefined {
  return parent.childNodes.find((node): node is HtmlElement => 'tagName' in node && node.tagName === tagName)
}
