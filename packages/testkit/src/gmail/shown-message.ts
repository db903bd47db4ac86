import type { GmailPart } from '@tolvane/gmail/gmail-records.ts'
import { Refusal } from '../loopback-service.ts'
import type { GmailRecord } from './fake-mailbox.ts'
import { allParts, type MimePart, wordsOf } from './mime.ts'

/** Shorter files come along with the message and have no id of their own. */
const SMALL_FILE_BYTES = 2000
/** A longer text doesn't, and has one. */
const LONG_TEXT_BYTES = 100_000
const ID_LASTS_MS = 3_600_000

/** A message as the service shows it. What is empty is missing. */
export function shownMessage(message: GmailRecord, format: string, now: number): object {
  const { id, threadId, labelIds, receivedAt, mime } = message
  const snippet = escaped(wordsOf(mime).slice(0, 200))
  return {
    id,
    threadId,
    ...(labelIds.size > 0 && { labelIds: [...labelIds] }),
    ...(snippet && { snippet }),
    internalDate: String(receivedAt),
    ...(format !== 'minimal' && { payload: shownPart(mime, '', now) }),
  }
}

/** The bytes behind an id, which is good for a while. */
export function partContent({ mime }: GmailRecord, id: string, now: number): object {
  const [partId, givenAt = 0] = Buffer.from(id, 'base64url').toString().split(' ')
  const part = allParts(mime).find(({ place }) => place === partId)?.part
  if (!part || now - Number(givenAt) > ID_LASTS_MS)
    throw new Refusal(400, 'invalidArgument', 'Invalid attachment token')
  const { content } = part
  return { size: content.length, ...(content.length > 0 && { data: content.toString('base64url') }) }
}

function shownPart(part: MimePart, partId: string, now: number): GmailPart {
  const { mimeType, filename, headers, content, parts } = part
  const size = content.length
  const comesAlong = size <= (filename === '' && mimeType.startsWith('text/') ? LONG_TEXT_BYTES : SMALL_FILE_BYTES)
  const attachmentId = Buffer.from(`${partId} ${now} ${crypto.randomUUID()}`).toString('base64url')
  const isEmptyText = size === 0 && filename === ''
  const body = comesAlong && size > 0 ? { data: content.toString('base64url') } : isEmptyText ? {} : { attachmentId }
  const children = parts.map((child, index) => shownPart(child, partId ? `${partId}.${index}` : String(index), now))
  return {
    partId,
    mimeType,
    filename,
    headers,
    body: { size, ...body },
    ...(children.length > 0 && { parts: children }),
  }
}

/** Gmail gives the snippet as HTML. */
function escaped(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll("'", '&#39;')
}
