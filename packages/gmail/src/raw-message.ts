import { setImmediate } from 'node:timers/promises'
import { mapBounded } from '@tolvane/core/bounded.ts'
import {
  type MailAddress,
  type OutgoingAttachment,
  type OutgoingBody,
  type OutgoingMessage,
  sentContentType,
} from '@tolvane/core/mail-source.ts'
import { assertHeaderSafe, encodeHeaderWord, formatAddress, quoted, withoutNewlines } from './mime-headers.ts'

/** A name that nobody can own. Sent mail is found again by it, so it never changes. */
const MESSAGE_ID_DOMAIN = 'tolvanemail.invalid'
const UNNAMED_ATTACHMENT = 'attachment'
const CRLF = '\r\n'
/** What is encoded at one go, in a few milliseconds: more would hold up everything else. 57 bytes make one line. */
const SLICE_BYTES = 57 * 10_000

/** The mail of one attempt to send carries this id, without the angle brackets. */
export function attemptMessageId(attemptId: string): string {
  return `${attemptId}@${MESSAGE_ID_DOMAIN}`
}

/** The whole mail as it goes out. Gmail takes it as it is, and adds only the sender and the date. */
export async function buildRawMessage(message: OutgoingMessage): Promise<string> {
  const headers = messageHeaders(message)
  const { attachments = [], attemptId, subject, body } = message
  const seed = Buffer.from(attemptId || subject)
    .toString('base64url')
    .slice(0, 36)
  const text = textPart(message, `tolvane-alt_${seed}`)
  if (attachments.length === 0) return [...headers, text].join(CRLF) + (body ? CRLF : '')

  const files = await mapBounded(attachments, 1, attachmentPart)
  const boundary = `tolvane_${seed}`
  const parts = [text, ...files].map((part) => `--${boundary}${CRLF}${part}`)
  const content = [multipartContentType('multipart/mixed', boundary), '', ...parts, `--${boundary}--`, '']
  return [...headers, ...content].join(CRLF)
}

/** As Gmail takes it: it refuses ordinary base64. The slices belong together as they are. */
export async function encodeRaw(mail: string): Promise<Uint8Array<ArrayBuffer>[]> {
  const bytes = Buffer.from(mail)
  const slices: Uint8Array<ArrayBuffer>[] = []
  for (let start = 0; start < bytes.length; start += SLICE_BYTES) {
    await setImmediate()
    slices.push(Buffer.from(bytes.toString('base64url', start, start + SLICE_BYTES)))
  }
  return slices
}

function messageHeaders({ to, cc, bcc, subject, attemptId, inReplyTo }: OutgoingMessage): string[] {
  const recipients = [recipientHeader('To', to), recipientHeader('Cc', cc), recipientHeader('Bcc', bcc)].flat()
  if (recipients.length === 0) throw new Error('Cannot send a message with no recipient.')
  const headers = [
    ...recipients,
    `Subject: ${encodeHeaderWord(assertHeaderSafe(subject, 'subject'))}`,
    'MIME-Version: 1.0',
  ]
  if (attemptId) headers.push(`Message-ID: <${attemptMessageId(assertHeaderSafe(attemptId, 'attempt id'))}>`)
  if (inReplyTo) {
    const answered = assertHeaderSafe(inReplyTo, 'In-Reply-To')
    headers.push(`In-Reply-To: ${answered}`, `References: ${answered}`)
  }
  return headers
}

function recipientHeader(name: string, addresses: readonly MailAddress[] = []): string[] {
  const written = addresses.map(formatAddress).filter((address) => address !== null)
  return written.length > 0 ? [`${name}: ${written.join(', ')}`] : []
}

function textPart({ body, bodyText }: OutgoingMessage, boundary: string): string {
  return body
    ? [multipartContentType('multipart/alternative', boundary), '', alternativeParts(body, boundary)].join(CRLF)
    : ['Content-Type: text/plain; charset="UTF-8"', 'Content-Transfer-Encoding: 8bit', '', bodyText].join(CRLF)
}

/** A reader shows the last alternative that it can, so the plain text comes first. */
function alternativeParts({ text, html }: OutgoingBody, boundary: string): string {
  const part = (type: string, content: string) => [
    `--${boundary}`,
    `Content-Type: ${type}; charset="UTF-8"`,
    'Content-Transfer-Encoding: base64',
    '',
    base64Lines(content.replace(/\r\n|\r|\n/g, CRLF)),
  ]
  return [...part('text/plain', text), ...part('text/html', html), `--${boundary}--`].join(CRLF)
}

async function attachmentPart({ filename, mimeType, content }: OutgoingAttachment): Promise<string> {
  const name = quoted(encodeHeaderWord(withoutNewlines(filename) || UNNAMED_ATTACHMENT))
  return [
    `Content-Type: ${sentContentType(mimeType)}; name=${name}`,
    `Content-Disposition: attachment; filename=${name}`,
    'Content-Transfer-Encoding: base64',
    '',
    await fileLines(content),
  ].join(CRLF)
}

async function fileLines(content: Uint8Array): Promise<string> {
  let lines = ''
  for (let start = 0; start < content.length; start += SLICE_BYTES) {
    await setImmediate()
    lines += (lines && CRLF) + base64Lines(content.subarray(start, start + SLICE_BYTES))
  }
  return lines
}

/** On two lines, since the boundary would make one too long. */
function multipartContentType(type: string, boundary: string): string {
  return `Content-Type: ${type};${CRLF} boundary="${boundary}"`
}

function base64Lines(content: string | Uint8Array): string {
  const base64 = Buffer.from(content as string).toString('base64')
  const lines: string[] = []
  for (let start = 0; start < base64.length; start += 76) lines.push(base64.slice(start, start + 76))
  return lines.join(CRLF)
}
