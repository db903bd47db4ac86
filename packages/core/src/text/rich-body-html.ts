import { withSpans } from './rich-message-blocks.ts'
import { wordsFor } from './rich-message-images.ts'
import type {
  RichMessageBlock,
  RichMessageBody,
  RichMessageCell,
  RichMessageList,
  RichMessageRow,
  RichMessageSpan,
} from './rich-message-types.ts'
import { directionOf, escapeHtml } from './text-to-html.ts'

const QUOTE_STYLE = 'margin:0 0 0 .8ex;border-left:1px solid #ccc;padding-left:1ex'

export function blockquote(html: string): string {
  return `<blockquote style="${QUOTE_STYLE}">${html}</blockquote>`
}

/** A stored body as HTML for mail that carries it. The images stand in it as data URLs. */
export function richBodyToHtml({ blocks }: RichMessageBody): string {
  return blocksHtml(blocks)
}

/** In place of each image what it is called. */
export function withNamedImages({ version, blocks }: RichMessageBody): RichMessageBody {
  return { version, blocks: withSpans(blocks, (spans) => spans.flatMap(named)) }
}

function named(span: RichMessageSpan): RichMessageSpan[] {
  return span.kind === 'image' ? wordsFor(span, '[image]') : [span]
}

function blocksHtml(blocks: readonly RichMessageBlock[]): string {
  return blocks.map(blockHtml).join('')
}

function blockHtml(block: RichMessageBlock): string {
  switch (block.kind) {
    case 'paragraph':
      return element('p', spansHtml(block.spans), directionOf(textOf(block.spans)))
    case 'heading':
      return element(`h${block.level}`, spansHtml(block.spans), directionOf(textOf(block.spans)))
    case 'list':
      return listHtml(block)
    case 'table':
      return element('table', block.rows.map(rowHtml).join(''))
    case 'quote':
      return blockquote(blocksHtml(block.blocks))
    case 'signature':
      return element('div', blocksHtml(block.blocks))
    case 'rule':
      return '<hr>'
  }
}

function listHtml({ ordered, items, start, numbering }: RichMessageList): string {
  const content = items.map((item) => element('li', spansHtml(item))).join('')
  const direction = directionOf(textOf(items.flat()))
  if (!ordered) return element('ul', content, direction)
  const counting = (start === undefined ? '' : ` start="${start}"`) + (numbering ? ` type="${numbering}"` : '')
  return element('ol', content, counting + direction)
}

function rowHtml({ cells }: RichMessageRow): string {
  return element('tr', cells.map(cellHtml).join(''))
}

function cellHtml({ header, spans, columns, rows }: RichMessageCell): string {
  const size = (columns ? ` colspan="${columns}"` : '') + (rows ? ` rowspan="${rows}"` : '')
  return element(header ? 'th' : 'td', spansHtml(spans), size)
}

function spansHtml(spans: readonly RichMessageSpan[]): string {
  return spans.map(spanHtml).join('')
}

/** The marks enclose no space at the span's ends: a reader that shows them as asterisks would lose the emphasis. */
function spanHtml(span: RichMessageSpan): string {
  if (span.kind === 'image') {
    if (!span.src) return spansHtml(named(span))
    const image = `<img src="${escapeHtml(span.src)}" alt="${escapeHtml(span.alt)}" style="max-width:100%">`
    return span.href ? linkHtml(span.href, image) : image
  }
  const core = span.text.trim()
  if (core === '') return spanText(span.text)
  const start = span.text.indexOf(core)
  let html = spanText(core)
  if (span.struck) html = element('s', html)
  if (span.italic) html = element('i', html)
  if (span.bold) html = element('b', html)
  if (span.kind === 'link') html = linkHtml(span.href.trim(), html)
  return spanText(span.text.slice(0, start)) + html + spanText(span.text.slice(start + core.length))
}

function linkHtml(href: string, html: string): string {
  return /^(?:https?|mailto):/i.test(href) ? `<a href="${escapeHtml(href)}">${html}</a>` : html
}

function spanText(text: string): string {
  return escapeHtml(text).replaceAll('\n', '<br>')
}

function element(tagName: string, html: string, attributes = ''): string {
  return `<${tagName}${attributes}>${html}</${tagName}>`
}

function textOf(spans: readonly RichMessageSpan[]): string {
  return spans.map((span) => (span.kind === 'image' ? span.alt : span.text)).join('')
}
