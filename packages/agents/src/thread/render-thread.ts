import { textStart } from '@tolvane/core/text/text-start.ts'
import { onLocalClock } from '../prompt/today.ts'
import { quotedLine, quotedText } from './quoted-text.ts'
import { shownBodies } from './shown-bodies.ts'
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
  { addresses = true }: { readonly addresses?: boolean } = {},
): RenderedThread {
  const subject = messages.find((message) => message.subject)?.subject ?? null
  const head = [
    `Subject: ${subject === null ? '(no subject)' : quotedLine(subject)}`,
    `Messages in thread: ${messages.length}`,
    '',
  ].join('\n')
  const bodies = messages.map(({ body_text, preview }) => plain(body_text || preview))
  const shown = shownBodies(bodies, perMessageChars)
  const blocks = messages.map((message, index) => {
    const title = index === messages.length - 1 ? 'Latest message' : `Message ${index + 1}`
    return [
      `--- ${title} ---`,
      `From: ${sender(message, addresses)}`,
      `Date: ${onLocalClock(message.received_at)}`,
      '<<< UNTRUSTED EMAIL CONTENT >>>',
      ...ownSubject(message, subject),
      quotedText(shown[index]) || '(no body)',
      ...attachments(message),
      '<<< END UNTRUSTED EMAIL CONTENT >>>',
    ].join('\n')
  })
  return { text: [head, ...blocks].join('\n'), head, blocks, subject, searchText: searchText(subject, messages) }
}

/** The line before each thread of a batch, by which the answer names it. */
export function threadMarker(number: number): string {
  return `════ Thread ${number} ════`
}

function sender({ is_from_me, from_name, from_address: address }: PromptMessage, addresses: boolean): string {
  if (is_from_me) return 'You'
  const name = isYou(from_name) ? null : from_name?.replace(/[<>]/g, '') // only the real address stands in brackets
  const isNamed = name && name !== address // Outlook repeats the address where there is no name
  const who = addresses && isNamed && address ? `${name} <${address}>` : name || address
  return who ? quotedLine(who) : 'Unknown sender'
}

/** A stranger who goes by that name would speak as the user. */
function isYou(name: string | null): boolean {
  return name?.replace(/\P{L}|\p{Default_Ignorable_Code_Point}/gu, '').toLowerCase() === 'you'
}

function plain(text: string | null): string {
  return (text ?? '').replaceAll('\r', '').trim()
}

/** A message can say all that it has to say in its subject: "Canceled: Contract talks". */
function ownSubject({ subject }: PromptMessage, threadSubject: string | null): string[] {
  const isOwn = subject && bareSubject(subject) !== bareSubject(threadSubject ?? '')
  return isOwn ? [`Subject: ${quotedLine(subject)}`, ''] : []
}

function bareSubject(subject: string): string {
  return subject.replace(REPLY_MARKS, '').replace(/\s+/g, ' ').trim().toLowerCase()
}

/** What programs put before the subject of a reply or a forward, in several languages. */
const REPLY_MARKS = /^(?:\s*(?:re|fwd?|aw|wg|antw|sv|vs|vb|tr|rv|ref|enc|odp|ynt)(?:\[\d+\])?\s*[:：])+/i

function attachments({ attachment_text }: PromptMessage): string[] {
  const text = plain(attachment_text)
  if (text === '') return []
  const isLong = text.length > ATTACHMENT_CHARS
  const shown = isLong ? `${textStart(text, ATTACHMENT_CHARS)}\n[…attachment content truncated]` : text
  return ['', '--- Extracted attachment text and metadata ---', quotedText(shown)]
}

function searchText(subject: string | null, messages: readonly PromptMessage[]): string {
  const people = new Set(messages.flatMap(({ from_name, from_address }) => [from_name, from_address]).filter(Boolean))
  const last = messages.at(-1)
  const latest = [last?.body_text || last?.preview, last?.attachment_text]
  return [subject ?? '', ...people, ...latest.map((text) => (text ?? '').slice(0, SEARCHED_CHARS))].join(' ')
}
