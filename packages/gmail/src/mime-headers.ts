import type { MailAddress } from '@tolvane/core/mail-source.ts'

/** One mailbox, and nothing that could make two of it. */
const ADDR_SPEC = /^[^\s@"<>(),;:]+@[^\s@"<>(),;:]+$/
const SPECIAL = /[(),.:;<>[\]\\@"]/

/** An address as a recipient header takes it, or null when the entry has none. */
export function formatAddress({ name = '', address = '' }: MailAddress): string | null {
  const mailbox = address.trim()
  if (mailbox === '') return null
  if (!ADDR_SPEC.test(mailbox)) throw new Error('Cannot send: a recipient address is not a single mailbox.')
  const cleanName = withoutNewlines(name)
  if (cleanName === '') return mailbox
  const encoded = encodeHeaderWord(cleanName)
  const isPlain = encoded === cleanName
  return `${isPlain && SPECIAL.test(cleanName) ? quoted(cleanName) : encoded} <${mailbox}>`
}

export function encodeHeaderWord(text: string): string {
  return /^[ -~]*$/.test(text) ? text : `=?UTF-8?B?${Buffer.from(text).toString('base64')}?=`
}

export function quoted(text: string): string {
  return `"${text.replace(/["\\]/g, '\\$&')}"`
}

/** For names out of other people's mail: the user can't mend them, so they are mended here. */
export function withoutNewlines(text: string): string {
  const lines = text.split(/[\r\n]+/).map((line) => line.trim())
  return lines.filter((line) => line !== '').join(' ')
}

/** A line break would begin a header of the sender's choice. */
export function assertHeaderSafe(value: string, field: string): string {
  if (/[\r\n]/.test(value)) throw new Error(`Cannot send: ${field} contains a newline.`)
  return value
}
