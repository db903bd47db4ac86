import type { GmailPart } from './gmail-records.ts'

/** Each part before its children. A mail may nest them deeper than calls can go. */
export function* partsOf(root: GmailPart, childrenOf = ({ parts = [] }: GmailPart) => parts): Generator<GmailPart> {
  const waiting = [root]
  for (let part = waiting.pop(); part; part = waiting.pop()) {
    yield part
    for (const child of childrenOf(part).toReversed()) waiting.push(child)
  }
}

/** The parts below this one, unless it is an attached mail, which has texts and files of its own. */
export function ownParts({ mimeType = '', parts = [] }: GmailPart): readonly GmailPart[] {
  return mimeType.startsWith('message/') ? [] : parts
}

/** Whether it is text of the mail itself, and no file. */
export function isText(part: GmailPart): boolean {
  return ['text/plain', 'text/html'].includes(part.mimeType ?? '') && !part.filename && hasBytes(part)
}

export function hasBytes({ body }: GmailPart): boolean {
  return Boolean(body?.data || body?.attachmentId)
}

export function decode(data: string): Buffer {
  return Buffer.from(data, 'base64url')
}
