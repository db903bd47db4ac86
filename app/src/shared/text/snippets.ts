import { decodeHTMLStrict } from 'entities/decode'

/** Decodes references that end with a semicolon; any other "&" is an ordinary one. The result is text, never markup. */
export function decodeHtmlEntities(text: string): string {
  return decodeHTMLStrict(text)
}

/** More than 40 characters without a break, other than those of Asian scripts, which write whole sentences so. */
const UNREADABLE = /[^\s\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff\u3000-\u9fff\uf900-\ufaff\uff00-\uffef]{41,}/g

/** A preview for one line: without the rulers that senders draw and the long addresses that nobody reads. */
export function cleanSnippet(snippet: string): string {
  return decodeHtmlEntities(snippet)
    .replace(/([-=*_~#·])\1{3,}/g, ' ')
    .replace(UNREADABLE, '…')
    .replace(/\s+/g, ' ')
    .trim()
}
