import { defaultTreeAdapter, html } from 'parse5'
import { type HtmlElement, type HtmlNode, type HtmlParent, isElement } from './html-tree.ts'
import { saysSomething, webAddress } from './rich-message-elements.ts'
import { clipped } from './text-start.ts'

const { appendChild, createElement, insertText } = defaultTreeAdapter

/**
 * Pictures from outside aren't shown. A link that holds nothing else reads as its address, or nobody could follow it. Senders
 * cut large pictures into pieces: each address is read once, and in one line with those that no words part from it.
 */
export function nameLinkedPictures(nodes: readonly HtmlNode[]): void {
  const withPictures = parentsOf(nodes.filter(({ nodeName }) => nodeName === 'img'))
  if (withPictures.size === 0) return
  const withWords = parentsOf(nodes.filter(saysSomething))
  const worded = nodes.filter(isElement).filter((element) => withWords.has(element))
  const read = new Set(['', ...worded.map(webAddress)])
  let line: HtmlElement | undefined
  for (const node of nodes) {
    if (saysSomething(node)) line = undefined
    if (!isElement(node) || !withPictures.has(node)) continue
    const address = webAddress(node)
    if (read.has(address)) continue
    read.add(address)
    line ??= emptied(node)
    appendChild(line, linkTo(address))
    insertText(line, ' ')
  }
}

function parentsOf(nodes: readonly HtmlNode[]): Set<HtmlParent> {
  const parents = new Set<HtmlParent>()
  for (const node of nodes) {
    for (let parent = node.parentNode; parent && !parents.has(parent); ) {
      parents.add(parent)
      parent = 'parentNode' in parent ? parent.parentNode : null
    }
  }
  return parents
}

/** The link's place, without its address. */
function emptied(link: HtmlElement): HtmlElement {
  link.attrs = link.attrs.filter(({ name }) => name !== 'href')
  link.childNodes = []
  insertText(link, ' ')
  return link
}

function linkTo(address: string): HtmlElement {
  const link = createElement('a', html.NS.HTML, [{ name: 'href', value: address }])
  insertText(link, clipped(address.replace(/[?#].*/, ''), 60))
  return link
}
