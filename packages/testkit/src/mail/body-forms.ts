import type { RichMessageBlock, RichMessageBody, RichMessageSpan } from '@tolvane/core/text/rich-message-types.ts'

/** The body as plain text, laid out as text made from a sender's HTML is. */
export function asText({ blocks }: RichMessageBody): string {
  return blocks.map(blockText).join('\n\n')
}

function blockText(block: RichMessageBlock): string {
  switch (block.kind) {
    case 'paragraph':
    case 'heading':
      return spansText(block.spans)
    case 'list':
      return block.items.map((item) => `• ${spansText(item)}`).join('\n')
    case 'table':
      return block.rows.flatMap((row) => row.cells.map((cell) => spansText(cell.spans))).join('\n')
    case 'quote':
    case 'signature':
      return asText({ version: 1, blocks: block.blocks })
    case 'rule':
      return ''
  }
}

function spansText(spans: readonly RichMessageSpan[]): string {
  return spans.map((span) => (span.kind === 'link' ? `${span.text} ( ${span.href} )` : spanLabel(span))).join('')
}

function spanLabel(span: RichMessageSpan): string {
  return span.kind === 'image' ? span.alt : span.text
}

/** The body as a mail program sends it. */
export function asHtml({ blocks }: RichMessageBody): string {
  const styles = '<style>p { margin: 0 0 12px } td, th { padding: 4px 12px; text-align: left }</style>'
  return `<html><head><meta charset="utf-8">${styles}</head><body>${blocksHtml(blocks)}</body></html>`
}

function blocksHtml(blocks: readonly RichMessageBlock[]): string {
  return blocks.map(blockHtml).join('\n')
}

function blockHtml(block: RichMessageBlock): string {
  switch (block.kind) {
    case 'paragraph':
      return `<p>${spansHtml(block.spans)}</p>`
    case 'heading':
      return `<h${block.level}>${spansHtml(block.spans)}</h${block.level}>`
    case 'list': {
      const items = block.items.map((item) => `<li>${spansHtml(item)}</li>`).join('')
      return block.ordered ? `<ol>${items}</ol>` : `<ul>${items}</ul>`
    }
    case 'table':
      return `<table>${block.rows.map(({ cells }) => `<tr>${cells.map(cellHtml).join('')}</tr>`).join('')}</table>`
    case 'quote':
      return `<blockquote type="cite">${blocksHtml(block.blocks)}</blockquote>`
    case 'signature':
      return `<div class="signature">${blocksHtml(block.blocks)}</div>`
    case 'rule':
      return '<hr>'
  }
}

function cellHtml({ header, spans }: { header: boolean; spans: readonly RichMessageSpan[] }): string {
  return header ? `<th>${spansHtml(spans)}</th>` : `<td>${spansHtml(spans)}</td>`
}

function spansHtml(spans: readonly RichMessageSpan[]): string {
  return spans.map(spanHtml).join('')
}

function spanHtml(span: RichMessageSpan): string {
  if (span.kind === 'image') return `<img alt="${escaped(span.alt)}" src="cid:${escaped(span.contentId ?? '')}">`
  const text = escaped(span.text).replaceAll('\n', '<br>')
  const link = span.kind === 'link' ? `<a href="${escaped(span.href)}">${text}</a>` : text
  const strong = span.bold ? `<b>${link}</b>` : link
  return span.italic ? `<i>${strong}</i>` : strong
}

function escaped(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')
}
