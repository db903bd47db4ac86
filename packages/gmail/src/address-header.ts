import type { MailAddress } from '@tolvane/core/mail-source.ts'

/** The addresses of a header such as To, which come in one text. */
export function addressesIn(header: string | undefined): MailAddress[] {
  const entries = withoutGroups(splitAddressList(header ?? ''))
  return withWholeNames(entries).flatMap((entry) => parseAddress(entry) ?? [])
}

/**
 * Of "Team: bea@x.example, cem@x.example;" the members. A mail that came by Bcc has only "undisclosed-recipients:;", which
 * is nobody. Without the semicolon, a colon belongs to a name.
 */
function withoutGroups(entries: readonly string[]): readonly string[] {
  if (!entries.some((entry) => entry.endsWith(';'))) return entries
  const members = entries.map((entry) => entry.replace(GROUP_NAME, '').replace(/;$/, '').trim())
  return members.filter((member) => member !== '')
}

const GROUP_NAME = /^(?:"[^"]*"|[^"<>@:])*:/

/** Many senders forget the quotes of "Kestrel, Inc. <bea@x.example>". What has no address then begins the next name. */
function withWholeNames(entries: readonly string[]): string[] {
  const whole: string[][] = []
  let begun: string[] = []
  for (const entry of entries) {
    begun.push(entry)
    if (!/\S@\S/.test(entry)) continue
    whole.push(entry.endsWith('>') ? [begun.join(', ')] : begun)
    begun = []
  }
  return [...whole, begun].flat()
}

/** A comma separates entries, unless it stands in a quoted name or between angle brackets. */
export function splitAddressList(header: string): string[] {
  const entries: string[] = []
  let start = 0
  let isQuoted = false
  let isInAngle = false
  for (let index = 0; index < header.length; index++) {
    const character = header[index]
    if (character === '"') isQuoted = !isQuoted
    else if (isQuoted) continue
    else if (character === '<') isInAngle = true
    else if (character === '>') isInAngle = false
    else if (character === ',' && !isInAngle) {
      entries.push(header.slice(start, index))
      start = index + 1
    }
  }
  entries.push(header.slice(start))
  return entries.map((entry) => entry.trim()).filter((entry) => entry !== '')
}

/** Takes "Name <address>", "address (Name)", a bare address or a name alone. */
export function parseAddress(entry: string): MailAddress | undefined {
  const text = entry.trim()
  if (text === '') return undefined
  const open = text.lastIndexOf('<')
  const address = open >= 0 && text.endsWith('>') ? text.slice(open + 1, -1) : ''
  if (address === '' || address.includes('>')) return withoutBrackets(text)
  return { name: unquoted(text.slice(0, open).trim()) || undefined, address: address.trim() || undefined }
}

/** Mail servers write "MAILER-DAEMON@x.example (Mail Delivery System)". */
function withoutBrackets(text: string): MailAddress {
  const nameAt = text.endsWith(')') ? text.indexOf('(') : text.length
  const address = text.slice(0, Math.max(nameAt, 0)).trim()
  if (!address.includes('@')) return text.includes('@') ? { address: text } : { name: text }
  return { name: text.slice(nameAt + 1, -1).trim() || undefined, address }
}

function unquoted(name: string): string {
  const isQuoted = name.length > 1 && name.startsWith('"') && name.endsWith('"')
  return isQuoted ? name.slice(1, -1).trim() : name
}
