import { htmlToText, looksFlattened } from '@tolvane/core/text/html-text.ts'
import type { GmailPart } from './gmail-records.ts'

/** The text to read. The sender's own plain text wins, as long as it has a layout. */
export function bodyTextOf(plainText: string | undefined, html: string | undefined): string | undefined {
  const plain = plainText?.trim()
  if (plain && !looksFlattened(plain)) return plain
  return (html === undefined ? '' : htmlToText(html)) || plain
}

/** The first part of this type that is no file and has something in it. Attached mails have texts of their own. */
export function textPart(root: GmailPart, mimeType: string): GmailPart | undefined {
  const isText = ({ filename, body }: GmailPart) => !filename && (body?.data || body?.attachmentId)
  const isMail = (part: GmailPart) => part.mimeType === 'message/rfc822' && part !== root
  return partsOf(root, isMail).find((part) => part.mimeType === mimeType && isText(part))
}

/** Each part before its children, but for those of closed ones. A mail may nest them deeper than calls can go. */
export function* partsOf(root: GmailPart, isClosed = (_: GmailPart) => false): Generator<GmailPart> {
  const waiting = [root]
  for (let part = waiting.pop(); part; part = waiting.pop()) {
    yield part
    if (isClosed(part)) continue
    for (const child of part.parts?.toReversed() ?? []) waiting.push(child)
  }
}

export function decode(data: string): Buffer {
  return Buffer.from(data, 'base64url')
}
