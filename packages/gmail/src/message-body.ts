import { htmlToText, looksFlattened } from '@tolvane/core/text/html-text.ts'
import type { GmailPart } from './gmail-records.ts'

/** The text to read. The sender's own plain text wins, as long as it has a layout. */
export function bodyTextOf(root: GmailPart, html: string | undefined): string | undefined {
  const plain = contentOfType(root, 'text/plain')?.trim()
  if (plain && !looksFlattened(plain)) return plain
  return (html === undefined ? '' : htmlToText(html)) || plain
}

/** The first part of this type that is no file. */
export function contentOfType(root: GmailPart, mimeType: string): string | undefined {
  for (const part of partsOf(root)) {
    if (part.mimeType === mimeType && !part.filename && part.body?.data) return decode(part.body.data).toString()
  }
  return undefined
}

/** Each part before its children. A mail may nest them deeper than calls can go. */
export function* partsOf(root: GmailPart): Generator<GmailPart> {
  const waiting = [root]
  for (let part = waiting.pop(); part; part = waiting.pop()) {
    yield part
    for (const child of part.parts?.toReversed() ?? []) waiting.push(child)
  }
}

export function decode(data: string): Buffer {
  return Buffer.from(data, 'base64url')
}
