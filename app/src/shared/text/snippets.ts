import { decodeHTMLStrict } from 'entities/decode'

/** Decodes references that end with a semicolon; any other "&" is an ordinary one. The result is text, never markup. */
export function decodeHtmlEntities(text: string): string {
  return decodeHTMLStrict(text)
}

const LONGEST_TOKEN = 40

/** A preview for one line: without the rulers that senders draw and the long addresses that nobody reads. */
export function cleanSnippet(snippet: string): string {
  return decodeHtmlEntities(snippet)
    .replace(/([-=*_~#·])\1{3,}/g, ' ')
    .split(/\s+/)
    .filter((token) => token !== '')
    .map((token) => (token.length > LONGEST_TOKEN ? '…' : token))
    .join(' ')
}
