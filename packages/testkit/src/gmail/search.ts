import type { GmailRecord } from './fake-mailbox.ts'
import { headerOf, wordsOf } from './mime.ts'

type Matches = (message: GmailRecord) => boolean

/** The part of Gmail's search language that mail programs use: words, phrases, groups, "-" and a few operators. */
export function searchFor(query: string): Matches {
  const tokens = query.match(/-?\(|\)|-?(?:\w+:)?(?:"[^"]*"|[^\s()"]+)/g) ?? []
  const group = (): Matches => {
    const terms: Matches[] = []
    for (let token = tokens.shift(); token && token !== ')'; token = tokens.shift()) {
      const bare = token.replace(/^-/, '')
      const matches = bare === '(' ? group() : term(bare)
      terms.push(bare === token ? matches : (message) => !matches(message))
    }
    return (message) => terms.every((matches) => matches(message))
  }
  return group()
}

const LABELS: Readonly<Record<string, string>> = {
  inbox: 'INBOX',
  sent: 'SENT',
  drafts: 'DRAFT',
  spam: 'SPAM',
  trash: 'TRASH',
}

function term(token: string): Matches {
  const [, operator, written = ''] = /^(?:(in|from|subject|rfc822msgid|after):)?(.*)$/s.exec(token) ?? []
  const value = written.replaceAll('"', '').toLowerCase()
  const has = (text: string) => text.toLowerCase().includes(value)
  switch (operator) {
    case 'in':
      return ({ labelIds }) => labelIds.has(LABELS[value] ?? value)
    case 'rfc822msgid':
      return ({ mime }) => headerOf(mime.headers, 'Message-ID').toLowerCase() === `<${value}>`
    case 'after':
      return ({ receivedAt }) => receivedAt > Number(value) * 1000
    case 'from':
    case 'subject':
      return ({ mime }) => has(headerOf(mime.headers, operator))
    default:
      return ({ mime }) => has(wordsOf(mime)) || ['From', 'Subject'].some((name) => has(headerOf(mime.headers, name)))
  }
}
