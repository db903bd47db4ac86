import { documentParser, type HtmlElement, type HtmlParent, isElement } from './html-tree.ts'

const CHUNK_LENGTH = 10_000

/**
 * Where the body's start tag ends in a document's source, or null when the source has no such tag. Only a parser can
 * tell: the letters of a body tag may also stand in a comment, a style sheet or another tag's attribute.
 */
export function bodyStartTagEnd(html: string): number | null {
  const { document, tokenizer } = documentParser()
  for (let end = CHUNK_LENGTH; ; end += CHUNK_LENGTH) {
    const isLast = end >= html.length
    tokenizer.write(html.slice(end - CHUNK_LENGTH, end), isLast)
    const root = childNamed(document, 'html')
    const body = root && childNamed(root, 'body')
    if (body || isLast) return body?.sourceCodeLocation?.startTag?.endOffset ?? null
  }
}

function childNamed(parent: HtmlParent, tagName: string): HtmlElement | undefined {
  return parent.childNodes.filter(isElement).find((element) => element.tagName === tagName)
}
