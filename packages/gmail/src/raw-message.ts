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
/** The longest line that a mail may have, without its end. */
const LONGEST_LINE = 998
/** What is encoded at one go, in a few milliseconds: more would hold up everything else. 57 bytes make one line. */
const SLICE_BYTES = 57 * 10_000

/** The mail of one attempt to send carries this id, without the angle brackets. */
export function attemptMessageId(attemptId: string): string {
  return `${attemptId}@${MESSAGE_ID_DOMAIN}`
}

/** The whole mail as it goes out. Gmail adds only the date. */
export async function buildRawMessage(message: OutgoingMessage): Promise<Blob> {
  const headers = messageHeaders(message)
  const { attachments = [], attemptId, subject, body } = message
  const seed = Buffer.from(attemptId || subject)
    .toString('base64url')
    .slice(0, 36)
  const text = body ? await alternativeParts(body, seed) : plainPart(message)
  if (attachments.length === 0) return joined([...headers, text, ...(body ? [''] : [])])
  const files = await mapBounded(attachments, 1, (file) => filePart(file))
  return joined([...headers, multipart('multipart/mixed', `tolvane_${seed}`, [text, ...files]), ''])
}

/** Names the boundary on a line of its own, since it would make one too long. */
function multipart(type: string, boundary: string, parts: readonly (string | Blob)[]): Blob {
  const delimited = parts.flatMap((part) => [`--${boundary}`, part])
  return joined([`Content-Type: ${type};`, ` boundary="${boundary}"`, '', ...delimited, `--${boundary}--`])
}

/** Large files are never one text: to write that out at one go would hold up everything else. */
function joined(lines: readonly (string | Blob)[]): Blob {
  return new Blob(lines.flatMap((line, index) => (index === 0 ? [line] : [CRLF, line])))
}

function messageHeaders({ from, to, cc, bcc, subject, attemptId, inReplyTo }: OutgoingMessage): string[] {
  const recipients = [addressHeader('To', to), addressHeader('Cc', cc), addressHeader('Bcc', bcc)].flat()
  if (recipients.length === 0) throw new Error('Cannot send a message with no recipient.')
  const headers = [
    // Without it Gmail takes the address that the user has chosen for new mail, which may be another one.
    ...addressHeader('From', from && [from]),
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

function addressHeader(name: string, addresses: readonly MailAddress[] = []): string[] {
  const [first, ...others] = addresses.map(formatAddress).filter((address) => address !== null)
  if (first === undefined) return []
  const lines = [`${name}: ${first}`]
  for (const address of others) {
    const line = `${lines.pop()},`
    // A line that begins with a space goes on with the one before. Another comma may follow the address.
    if (`${line} ${address},`.length <= LONGEST_LINE) lines.push(`${line} ${address}`)
    else lines.push(line, ` ${address}`)
  }
  return lines
}

function plainPart({ bodyText }: OutgoingMessage): string {
  return ['Content-Type: text/plain; charset="UTF-8"', 'Content-Transfer-Encoding: 8bit', '', bodyText].join(CRLF)
}

/** A reader shows the last alternative that it can, so the plain text comes first. */
async function alternativeParts({ text, html }: OutgoingBody, seed: string): Promise<Blob> {
  return multipart('multipart/alternative', `tolvane-alt_${seed}`, [
    encodedText('text/plain', text),
    await pageWithPictures(html, seed),
  ])
}

/** Mail programs don't show a picture that stands in the page itself, so each becomes a part beside it. */
async function pageWithPictures(html: string, seed: string): Promise<string | Blob> {
  const pictures = new Map<string, OutgoingAttachment & { readonly contentId: string }>()
  const page = html.replace(/src="data:image\/(\w+);base64,([^"]+)"/g, (source, format: string, data: string) => {
    const name = `picture${pictures.size + 1}`
    const picture = pictures.get(source) ?? {
      filename: `${name}.${format}`,
      mimeType: `image/${format}`,
      content: Buffer.from(data, 'base64'),
      contentId: `${name}_${seed}@${MESSAGE_ID_DOMAIN}`,
    }
    pictures.set(source, picture)
    return `src="cid:${picture.contentId}"`
  })
  if (pictures.size === 0) return encodedText('text/html', html)
  const parts = await mapBounded([...pictures.values()], 1, ({ contentId, ...picture }) => filePart(picture, contentId))
  return multipart('multipart/related', `tolvane-rel_${seed}`, [encodedText('text/html', page), ...parts])
}

function encodedText(type: string, content: string): string {
  return [
    `Content-Type: ${type}; charset="UTF-8"`,
    'Content-Transfer-Encoding: base64',
    '',
    base64Lines(content.replace(/\r\n|\r|\n/g, CRLF)),
  ].join(CRLF)
}

/** With an id it is shown where the page names that, and else listed. */
async function filePart({ filename, mimeType, content }: OutgoingAttachment, contentId?: string): Promise<Blob> {
  const name = quoted(encodeHeaderWord(withoutNewlines(filename) || UNNAMED_ATTACHMENT))
  return joined([
    `Content-Type: ${fileType(mimeType)}; name=${name}`,
    `Content-Disposition: ${contentId ? 'inline' : 'attachment'}; filename=${name}`,
    ...(contentId ? [`Content-ID: <${contentId}>`] : []),
    'Content-Transfer-Encoding: base64',
    '',
    await fileLines(content),
  ])
}

/** A mail or a multipart may not be in base64: many programs would show it as empty. As a mere file it arrives whole. */
function fileType(declared: string | undefined): string {
  const type = sentContentType(declared)
  return /^(message|multipart)\//i.test(type) ? 'application/octet-stream' : type
}

async function fileLines(content: Uint8Array): Promise<Blob> {
  const slices: Blob[] = []
  for (let start = 0; start < content.length; start += SLICE_BYTES) {
    await setImmediate()
    slices.push(new Blob([base64Lines(content.subarray(start, start + SLICE_BYTES))]))
  }
  return joined(slices)
}

function base64Lines(content: string | Uint8Array): string {
  const base64 = Buffer.from(content as string).toString('base64')
  const lines: string[] = []
  for (let start = 0; start < base64.length; start += 76) lines.push(base64.slice(start, start + 76))
  return lines.join(CRLF)
}
