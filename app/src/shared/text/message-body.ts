import { decodeHtmlEntities } from './snippets.ts'

export interface MessageText {
  readonly text: string
  readonly source: 'body' | 'preview' | 'none'
}

/** The text to show for a message: its plain body, else the provider's short preview. */
export function messageBody(message: {
  readonly bodyText: string | null
  readonly preview: string | null
}): MessageText {
  // Tags before entities: an encoded tag is one that the sender wrote about, and stays.
  const body = decodeHtmlEntities(stripCidPlaceholders(stripLiteralTags(message.bodyText ?? ''))).trim()
  if (body !== '') return { text: collapseBlankLines(body), source: 'body' }
  const preview = decodeHtmlEntities(message.preview ?? '').trim()
  if (preview !== '') return { text: preview, source: 'preview' }
  return { text: 'No message text was stored for this one.', source: 'none' }
}

const ATTRIBUTES = `(?:\\s+[a-z-]+\\s*=\\s*(?:"[^"]*"|'[^']*'))*`
const ANCHOR = new RegExp(`<a(${ATTRIBUTES})\\s*>([^<]*)</a\\s*>`, 'gi')
const BLOCK_TAG = new RegExp(`</?(?:p|div|br)${ATTRIBUTES}\\s*/?>`, 'gi')
const INLINE_TAG = new RegExp(`</?(?:a|b|i|u|em|strong|span|font)${ATTRIBUTES}\\s*/?>`, 'gi')

/**
 * Some senders' converters leave formatting tags in the plain part. Only tags written in full are taken for such:
 * "a < b", `<ana@example.com>` and message ids are text.
 */
function stripLiteralTags(text: string): string {
  return text.replace(ANCHOR, anchorText).replace(BLOCK_TAG, '\n').replace(INLINE_TAG, '')
}

/** The form in which the reader knows a link again. */
function anchorText(_anchor: string, attributes: string, label: string): string {
  const [, doubleQuoted, singleQuoted] = /href\s*=\s*(?:"([^"]*)"|'([^']*)')/i.exec(attributes) ?? []
  const address = doubleQuoted ?? singleQuoted
  return address === undefined ? label : `${label} ( ${address} )`
}

/** Where the HTML had an image of the mail itself, machine-made plain parts print its id. */
function stripCidPlaceholders(text: string): string {
  return text.replace(/\[cid:[^\]\r\n]{1,512}\][^\S\r\n]*/gi, '')
}

function collapseBlankLines(text: string): string {
  const lines = text.split('\n').map((line) => (line.trim() === '' ? '' : line))
  return lines.filter((line, index) => line !== '' || lines[index - 1] !== '').join('\n')
}
