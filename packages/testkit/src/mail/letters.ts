import type { MailAddress } from '@tolvane/core/mail-source.ts'
import type { RichMessageBlock } from '@tolvane/core/text/rich-message-types.ts'
import type { Random } from './random.ts'
import {
  COMPANIES,
  ENGLISH,
  FIRST_NAMES,
  HEADLINES,
  LAST_NAMES,
  NOTICES,
  SLOTS,
  SMALL_PRINT,
  TRADES,
  WORDINGS,
  type Wording,
} from './wordings.ts'

export interface Person extends MailAddress {
  readonly name: string
  readonly address: string
}

/** What somebody wrote, before a mailbox gives it ids and a time. */
export interface Letter {
  readonly from: Person
  readonly to: readonly Person[]
  readonly subject: string
  readonly blocks: readonly RichMessageBlock[]
  readonly attached?: string
}

interface Company {
  readonly name: string
  readonly domain: string
}

type Fill = (pattern: string) => string

/** The letters of one thread, the first one first. */
export function writeThread(random: Random, me: Person): Letter[] {
  const kind = random.below(100)
  if (kind < 55) return conversation(random, me)
  if (kind < 70) return [newsletter(random, me)]
  if (kind < 85) return [receipt(random, me)]
  return [notice(random, me)]
}

function conversation(random: Random, me: Person): Letter[] {
  const wording = random.pick(WORDINGS)
  const fill = matter(random)
  const subject = capital(fill(random.pick(wording.subjects)))
  const company = inventCompany(random)
  const others = Array.from({ length: random.chance(70) ? 1 : random.between(2, 5) }, () => colleague(random, company))
  const letters: Letter[] = []
  const length = random.chance(30) ? 1 : random.between(2, 7)
  for (let previous: Letter | undefined; letters.length < length; previous = letters.at(-1)) {
    const isMine = previous ? previous.from !== me && random.chance(75) : random.chance(25)
    const from = isMine ? me : random.pick(others)
    const to = [me, ...others].filter((person) => person !== from)
    const own = ownWords(random, wording, fill, from, to[0] ?? me)
    const quote = previous && random.chance(85) ? quoted(fill(wording.wrote), previous) : []
    letters.push({
      from,
      to,
      subject: previous ? `Re: ${subject}` : subject,
      blocks: [...own, ...quote],
      attached: random.chance(12) ? `${fill('{project}-{thing}').replaceAll(' ', '-')}.pdf` : undefined,
    })
  }
  return letters
}

function ownWords(random: Random, wording: Wording, fill: Fill, from: Person, to: Person): RichMessageBlock[] {
  const sentence = random.dealer(wording.sentences)
  const sentences = (most: number) => Array.from({ length: random.between(1, most) }, () => fill(sentence()))
  const greeting = random.pick(wording.greetings).replace('{name}', firstName(to))
  const paragraphs = Array.from({ length: random.pick([1, 1, 2, 2, 3, 5]) }, () => text(sentences(5).join(' ')))
  const points = sentences(5).map((point) => [{ kind: 'text', text: point } as const])
  const isBusiness = random.chance(60)
  return [
    text(greeting),
    ...paragraphs,
    ...(random.chance(12) ? [{ kind: 'list', ordered: random.chance(40), items: points } as const] : []),
    text(`${fill(random.pick(wording.closings))}\n${firstName(from)}`),
    {
      kind: 'signature',
      blocks: [text(`${from.name}\n${from.address}`), ...(isBusiness ? [text(fill(SMALL_PRINT))] : [])],
    },
  ]
}

function quoted(intro: string, { from, blocks }: Letter): RichMessageBlock[] {
  return [text(intro.replace('{sender}', `${from.name} <${from.address}>`)), { kind: 'quote', blocks }]
}

function newsletter(random: Random, me: Person): Letter {
  const company = inventCompany(random)
  const site = `https://www.${company.domain}`
  const headlines = Array.from({ length: random.between(4, 10) }, () => matter(random)(random.pick(HEADLINES)))
  const stories = headlines.flatMap((headline, index): RichMessageBlock[] => [
    { kind: 'heading', level: 2, spans: [{ kind: 'text', text: headline }] },
    ...Array.from({ length: random.between(1, 4) }, () => text(prose(random, 8))),
    {
      kind: 'paragraph',
      spans: [{ kind: 'link', text: 'Read more', href: `${site}/stories/${index}?reader=${random.below(1e9)}` }],
    },
  ])
  const blocks: RichMessageBlock[] = [
    { kind: 'paragraph', spans: [{ kind: 'image', alt: company.name, contentId: `logo@${company.domain}` }] },
    ...stories,
    { kind: 'rule' },
    text('You receive this because you signed up for our newsletter.'),
    { kind: 'paragraph', spans: [{ kind: 'link', text: 'Unsubscribe', href: `${site}/unsubscribe` }] },
  ]
  return {
    from: { name: company.name, address: `news@${company.domain}` },
    to: [me],
    subject: headlines[0] ?? '',
    blocks,
  }
}

function receipt(random: Random, me: Person): Letter {
  const company = inventCompany(random)
  const number = random.between(10_000, 99_999)
  const items = Array.from({ length: random.between(1, 6) }, () => ({
    label: matter(random)('{project} {thing}'),
    cents: random.between(300, 90_000),
  }))
  const total = items.reduce((sum, { cents }) => sum + cents, 0)
  const rows = [...items, { label: 'Total', cents: total }].map(({ label, cents }) => ({
    cells: [label, euros(cents)].map((cell) => ({
      header: label === 'Total',
      spans: [{ kind: 'text', text: cell } as const],
    })),
  }))
  return {
    from: { name: company.name, address: `billing@${company.domain}` },
    to: [me],
    subject: `Invoice ${number} from ${company.name}`,
    blocks: [
      text(`Dear ${me.name},`),
      text('Thank you for your order. Here is what we charged:'),
      { kind: 'table', rows },
    ],
    attached: `invoice-${number}.pdf`,
  }
}

function notice(random: Random, me: Person): Letter {
  const company = inventCompany(random)
  const subject = matter(random)(random.pick(NOTICES))
  const link = { kind: 'link', text: 'Open', href: `https://app.${company.domain}/${random.below(1e9)}` } as const
  const blocks = [text(`${subject}.`), text(prose(random, 2)), { kind: 'paragraph', spans: [link] } as const]
  return { from: { name: company.name, address: `no-reply@${company.domain}` }, to: [me], subject, blocks }
}

/** Fills the slots of all that is said about one matter. */
function matter(random: Random): Fill {
  const values: Record<string, string> = {
    project: random.pick(SLOTS.project),
    thing: random.pick(SLOTS.thing),
    place: random.pick(SLOTS.place),
    day: random.pick(SLOTS.day),
    amount: euros(random.between(5_000, 9_000_000)),
    number: String(random.between(10_000, 99_999)),
  }
  return (pattern) => pattern.replace(/\{(\w+)\}/g, (slot, name: string) => values[name] ?? slot)
}

function prose(random: Random, mostSentences: number): string {
  const sentence = random.dealer(ENGLISH.sentences)
  return matter(random)(Array.from({ length: random.between(1, mostSentences) }, sentence).join(' '))
}

function firstName({ name }: Person): string {
  return name.split(' ')[0] ?? name
}

function text(words: string): RichMessageBlock {
  return { kind: 'paragraph', spans: [{ kind: 'text', text: words }] }
}

function inventCompany(random: Random): Company {
  const name = `${random.pick(COMPANIES)} ${random.pick(TRADES)}`
  return { name, domain: `${name.toLowerCase().replace(' ', '-')}.example` }
}

function colleague(random: Random, { domain }: Company): Person {
  const name = `${random.pick(FIRST_NAMES)} ${random.pick(LAST_NAMES)}`
  const letters = name.normalize('NFD').replace(/[^A-Za-z ]/g, '')
  return { name, address: `${letters.toLowerCase().replace(' ', '.')}@${domain}` }
}

function euros(cents: number): string {
  return `€${(cents / 100).toFixed(2)}`
}

function capital(subject: string): string {
  return subject.charAt(0).toUpperCase() + subject.slice(1)
}
