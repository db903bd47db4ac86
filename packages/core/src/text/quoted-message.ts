import type { MailAddress } from '../mail-source.ts'
import type { RichMessageBody } from './rich-message-types.ts'

/** The message that a reply quotes or a forward carries. */
export interface QuotedMessage {
  readonly fromName: string | null
  readonly fromAddress: string | null
  readonly sentAt: string
  readonly subject: string | null
  readonly to: readonly MailAddress[]
  readonly rich: RichMessageBody | null
  readonly text: string | null
}

export const FORWARD_MARKER = '---------- Forwarded message ----------'

/** The line above a reply's quote. */
export function quoteHeader(quote: QuotedMessage, timeZone?: string): string {
  const date = formatSentAt(quote.sentAt, timeZone)
  return date === null ? `${sender(quote)} wrote:` : `On ${date}, ${sender(quote)} wrote:`
}

/** The lines at the head of a forwarded message. */
export function forwardHeaderLines(quote: QuotedMessage, timeZone?: string): string[] {
  const date = formatSentAt(quote.sentAt, timeZone)
  const recipients = quote.to.map(({ name, address }) => person(name, address)).filter((recipient) => recipient !== '')
  return [
    FORWARD_MARKER,
    `From: ${sender(quote)}`,
    ...(date === null ? [] : [`Date: ${date}`]),
    `Subject: ${oneLine(quote.subject)}`,
    ...(recipients.length === 0 ? [] : [`To: ${recipients.join(', ')}`]),
  ]
}

/** For example "Wed, Aug 19, 2026 at 9:41 AM", or null when the time can't be read. */
export function formatSentAt(sentAt: string, timeZone?: string): string | null {
  const time = new Date(sentAt)
  if (Number.isNaN(time.getTime())) return null
  // From its parts: between the time and AM the formatter may write a narrow space, which old mail programs garble.
  const parts = new Map(
    sentAtFormat(timeZone)
      .formatToParts(time)
      .map(({ type, value }) => [type, value]),
  )
  const part = (type: Intl.DateTimeFormatPartTypes) => parts.get(type) ?? ''
  const day = `${part('weekday')}, ${part('month')} ${part('day')}, ${part('year')}`
  return `${day} at ${part('hour')}:${part('minute')} ${part('dayPeriod')}`
}

function sentAtFormat(timeZone?: string): Intl.DateTimeFormat {
  const options = {
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    year: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
    hour12: true,
  } as const
  try {
    return new Intl.DateTimeFormat('en-US', { ...options, timeZone })
  } catch {
    return new Intl.DateTimeFormat('en-US', options) // not a time zone this machine knows
  }
}

function sender({ fromName, fromAddress }: QuotedMessage): string {
  return person(fromName, fromAddress) || 'Unknown sender'
}

function person(name: string | null | undefined, address: string | null | undefined): string {
  const shownName = oneLine(name)
  const shownAddress = oneLine(address)
  if (shownName === '' || shownAddress === '') return shownAddress || shownName
  return shownName.toLowerCase() === shownAddress.toLowerCase() ? shownAddress : `${shownName} <${shownAddress}>`
}

/** A line break in a name or subject would put words of the sender's choice on a line of their own. */
function oneLine(value: string | null | undefined): string {
  return (value ?? '').replace(/[\s\u0085]+/g, ' ').trim()
}
