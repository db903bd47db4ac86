import { type DefaultTreeAdapterTypes, Parser, type Token } from 'parse5'

export type HtmlParent = DefaultTreeAdapterTypes.ParentNode
export type HtmlNode = DefaultTreeAdapterTypes.ChildNode
export type HtmlElement = DefaultTreeAdapterTypes.Element

export function isElement(node: HtmlNode | HtmlParent): node is HtmlElement {
  return 'tagName' in node
}

/** Builds a whole document, in which elements know their place in the source, from what is written to its tokenizer. */
export function documentParser(): Parser<DefaultTreeAdapterTypes.DefaultTreeAdapterMap> {
  return new MailParser({ sourceCodeLocationInfo: true })
}

/** The mail's own html, head and body tags make no element: what they hold stands in the one that is given. */
export function parseFragment(html: string): HtmlElement {
  const parser = MailParser.getFragmentParser<DefaultTreeAdapterTypes.DefaultTreeAdapterMap>()
  parser.tokenizer.write(html, true)
  return parser.document.childNodes.filter(isElement)[0]
}

/** All that lies in it, in the order of the text. Only elements that `isOpen` accepts are looked into. */
export function nodesBelow(parent: HtmlParent, isOpen: (element: HtmlElement) => boolean = () => true): HtmlNode[] {
  const nodes: HtmlNode[] = []
  const steps = parent.childNodes.toReversed()
  for (let node = steps.pop(); node; node = steps.pop()) {
    nodes.push(node)
    if (!isElement(node) || !isOpen(node)) continue
    for (let index = node.childNodes.length - 1; index >= 0; index--) steps.push(node.childNodes[index])
  }
  return nodes
}

const MARKS = new Set('b big code em font i s small strike strong tt u'.split(' '))
const MARK_DEPTH = 1000
const REOPENED_LIMIT = 50_000

/**
 * Marks that are never closed cost a parser far more than they are worth to a reader: each is looked after to the end,
 * and HTML has them open again in every later paragraph, so that 60 KB written for it become eight million elements.
 * Marks past these limits are forgotten; the text is all there.
 */
class MailParser extends Parser<DefaultTreeAdapterTypes.DefaultTreeAdapterMap> {
  #reopened = 0

  override onStartTag(tag: Token.TagToken): void {
    if (this.openElements.depth < MARK_DEPTH || !MARKS.has(tag.tagName)) super.onStartTag(tag)
  }

  override _reconstructActiveFormattingElements(): void {
    if (this.#reopened > REOPENED_LIMIT) this.activeFormattingElements.clearToLastMarker()
    const { stackTop } = this.openElements
    super._reconstructActiveFormattingElements()
    for (let index = stackTop + 1; index <= this.openElements.stackTop; index++) {
      const element = this.openElements.items[index]
      const attributes = 'attrs' in element ? element.attrs : []
      // A long attribute is looked through again with every element.
      this.#reopened += 1 + attributes.reduce((length, { value }) => length + value.length, 0) / 100
    }
  }
}
