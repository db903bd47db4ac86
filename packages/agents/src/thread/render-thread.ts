import { textStart } from '@tolvane/core/text/text-start.ts'
import { quotedLine, quotedText } from './quoted-text.ts'
import type { PromptMessage } from './thread-messages.ts'

export interface RenderedThread {
  /** The head and the blocks, as prompts have them. */
  readonly text: string
  readonly head: string
  /** One for each message, the oldest first. */
  readonly blocks: readonly string[]
  /** As it was written, or null when no message has one. */
  readonly subject: string | null
  /** What memory is searched for: the subject and the people first, since only the first words count. */
  readonly searchText: string
}

const BODY_CHARS = 2400
const ATTACHMENT_CHARS = 8000
const SEARCHED_CHARS = 1200

/** A conversation as every agent reads it. Messages are clipped one by one, so that a long one crowds out no other. */
export function renderThread(
  messages: readonly PromptMessage[],
  perMessageChars = BODY_CHARS,
  { addresses = false }: { readonly addresses?: boolean } = {},
): RenderedThread {
  const subject = messages.find((message) => message.subject)?.subject ?? null
  const head = [
    `Subject: ${subject === null ? '(no subject)' : quotedLine(subject)}`,
    `Messages in thread: ${messages.length}`,
    '',
  ].join('\n')
  const blocks = messages.map((message, index) => {
    const title = index === messages.length - 1 ? 'Latest message' : `Message ${index + 1}`
    return [`--- ${title} ---`, `From: ${sender(message, addresses)}`, ...content(message, perMessageChars)].join('\n')
  })
  return { text: [head, ...blocks].join('\n'), head, blocks, subject, searchText: searchText(subject, messages) }
}

/** The line before each thread of a batch, by which the answer names it. */
export function threadMarker(number: number): string {
  return `════ Thread ${number} ════`
}

function sender({ is_from_me, from_name, from_address }: PromptMessage, addresses: boolean): string {
  if (is_from_me) return 'You'
  const name = isYou(from_name) ? null : from_name
  const who = addresses && name && from_address ? `${name} <${from_address}>` : name || from_address
  return who ? quotedLine(who) : 'Unknown sender'
}

/** A stranger who goes by that name would speak as the user. */
function isYou(name: string | null): boolean {
  return name?.replace(/\P{L}|\p{Default_Ignorable_Code_Point}/gu, '').toLowerCase() === 'you'
}

function content({ received_at, body_text, preview, attachment_text }: PromptMessage, bodyChars: number): string[] {
  const body = clipped(body_text ?? preview ?? '', bodyChars, '[…truncated]')
  const attachments = clipped(attachment_text ?? '', ATTACHMENT_CHARS, '[…attachment content truncated]')
  return [
    `Date: ${received_at}`,
    '<<< UNTRUSTED EMAIL CONTENT >>>',
    body || '(no body)',
    ...(attachments ? ['', '--- Extracted attachment text and metadata ---', attachments] : []),
    '<<< END UNTRUSTED EMAIL CONTENT >>>',
  ]
}

function clipped(text: string, maxChars: number, note: string): string {
  const plain = text.replaceAll('\r', '').trim()
  return quotedText(plain.length > maxChars ? `${textStart(plain, maxChars)}\n${note}` : plain)
}

function searchText(subject: string | null, messages: readonly PromptMessage[]): string {
  const people = new Set(messages.flatMap(({ from_name, from_address }) => [from_name, from_address]).filter(Boolean))
  const last = messages.at(-1)
  const latest = [last?.body_text ?? last?.preview, last?.attachment_text]
  return [subject ?? '', ...people, ...latest.map((text) => (text ?? '').slice(0, SEARCHED_CHARS))].join(' ')
}
