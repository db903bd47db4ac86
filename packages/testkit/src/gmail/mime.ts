import type { GmailHeader } from '@tolvane/gmail/gmail-records.ts'

/** A part of a mail, read as Gmail reads it: encoded words as text, content as bytes. */
export interface MimePart {
  readonly mimeType: string
  /** Empty for a part that is no file. */
  readonly filename: string
  readonly headers: readonly GmailHeader[]
  readonly content: Buffer
  readonly parts: readonly MimePart[]
}

/** Reads a mail's source. */
export function parseMime(source: Buffer): MimePart {
  return parsePart(source.toString('latin1')) // one character for each byte
}

function parsePart(source: string): MimePart {
  const [head = ''] = source.split('\r\n\r\n', 1)
  const body = source.slice(head.length + 4)
  const lines = head.replace(/\r\n(?=[ \t])/g, '').split('\r\n')
  const headers = lines.map((line) => {
    const [name = ''] = line.split(':', 1)
    return { name, value: line.slice(name.length + 1).trim() }
  })
  const type = headerOf(headers, 'Content-Type') || 'text/plain'
  const boundary = parameter(type, 'boundary')
  const isBase64 = headerOf(headers, 'Content-Transfer-Encoding').toLowerCase() === 'base64'
  const mimeType = type.split(';', 1)[0]?.trim().toLowerCase() ?? ''
  return {
    mimeType,
    filename: decodedWords(parameter(headerOf(headers, 'Content-Disposition'), 'filename')),
    headers: headers.map(({ name, value }) => ({ name, value: decodedWords(value) })),
    content: boundary ? Buffer.alloc(0) : Buffer.from(body, isBase64 ? 'base64' : 'latin1'),
    parts: boundary ? pieces(body, boundary).map(parsePart) : mimeType === 'message/rfc822' ? [parsePart(body)] : [],
  }
}

/** What stands between the delimiter lines, up to the closing one. */
function pieces(body: string, boundary: string): string[] {
  const found = `\r\n${body}`.split(`\r\n--${boundary}`).slice(1)
  const end = found.findIndex((piece) => piece.startsWith('--'))
  if (end < 0) throw new Error(`The mail has no closing delimiter for ${boundary}.`)
  return found.slice(0, end).map((piece) => piece.slice(piece.indexOf('\r\n') + 2))
}

export function headerOf(headers: readonly GmailHeader[], name: string): string {
  return headers.find((header) => header.name.toLowerCase() === name.toLowerCase())?.value ?? ''
}

function parameter(value: string, name: string): string {
  const [, quoted, bare = ''] = new RegExp(`;\\s*${name}=(?:"((?:\\\\.|[^"\\\\])*)"|([^;\\s]+))`, 'i').exec(value) ?? []
  return quoted?.replace(/\\(.)/g, '$1') ?? bare
}

function decodedWords(text: string): string {
  return text.replace(/=\?utf-8\?b\?([^?]*)\?=/gi, (_, word: string) => Buffer.from(word, 'base64').toString())
}

/** What the mail says, without its HTML and its line breaks. */
export function wordsOf(mail: MimePart): string {
  const text = allParts(mail).find(({ part: { mimeType, filename } }) => mimeType.startsWith('text/') && !filename)
  return (text?.part.content.toString() ?? '')
    .replace(/<style.*?<\/style>|<[^>]*>/gs, ' ')
    .replace(/\s+/g, ' ')
    .trim()
}

/** Each part before its children, with its place in the tree as Gmail writes it: "", "0", "0.1". */
export function allParts(part: MimePart, place = ''): { readonly part: MimePart; readonly place: string }[] {
  const children = part.parts.flatMap((child, index) => allParts(child, place ? `${place}.${index}` : String(index)))
  return [{ part, place }, ...children]
}
