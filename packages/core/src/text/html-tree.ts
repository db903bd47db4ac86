import { type DefaultTreeAdapterTypes, Parser } from 'parse5'

export type HtmlParent = DefaultTreeAdapterTypes.ParentNode
export type HtmlNode = DefaultTreeAdapterTypes.ChildNode
export type HtmlElement = DefaultTreeAdapterTypes.Element

export function parseDocument(html: string): DefaultTreeAdapterTypes.Document {
  return MailParser.parse<DefaultTreeAdapterTypes.DefaultTreeAdapterMap>(html, { sourceCodeLocationInfo: true })
}

/** The document's own html, head and body tags make no element: what they hold joins the fragment. */
export function parseFragment(html: string): DefaultTreeAdapterTypes.DocumentFragment {
  const parser = MailParser.getFragmentParser<DefaultTreeAdapterTypes.DefaultTreeAdapterMap>()
  parser.tokenizer.write(html, true)
  return parser.getFragment()
}

const REOPENED_LIMIT = 50_000

/**
 * HTML has marks that were never closed (`<b>`, `<font>`) open again in every later paragraph. 60 KB written for it
 * become eight million elements. Past the limit the open marks are forgotten; the text is all there.
 */
class MailParser extends Parser<DefaultTreeAdapterTypes.DefaultTreeAdapterMap> {
  #reopened = 0

  override _reconstructActiveFormattingElements(): void {
    if (this.#reopened > REOPENED_LIMIT) this.activeFormattingElements.clearToLastMarker()
    const depth = this.openElements.depth
    super._reconstructActiveFormattingElements()
    this.#reopened += this.openElements.depth - depth
  }
}
