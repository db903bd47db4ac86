import { setImmediate } from 'node:timers/promises'
import { htmlToText, looksFlattened } from '@tolvane/core/text/html-text.ts'
import { type RichMessageBlock, type RichMessageBody, richMessageBody } from '@tolvane/core/text/rich-message.ts'
import { textToHtml } from '@tolvane/core/text/text-to-html.ts'
import type { GmailPart } from './gmail-records.ts'
import { isText, ownParts, partsOf } from './message-parts.ts'

export interface MessageBody {
  /** The text to read. Absent: the mail has none, or it could not be had. */
  readonly text?: string
  /** For a mail with any HTML. */
  readonly rich?: RichMessageBody
}

/** `load` gives a part's bytes, or null when there are none. */
export async function messageBody(
  root: GmailPart,
  load: (part: GmailPart) => Promise<Uint8Array | null>,
): Promise<MessageBody> {
  const passages = passagesOf(root)
  const isFormatted = passages.some(({ shown }) => shown.some(isHtml))
  const texts: string[] = []
  const blocks: RichMessageBlock[][] = []
  for (const { shown, plain = [] } of passages) {
    await setImmediate() // each may be as long as a mail
    const shownTexts = await written(shown, load)
    const plainTexts = await written(plain, load)
    if (shownTexts.length + plainTexts.length > 0) texts.push(bodyTextOf(shownTexts, plainTexts))
    if (isFormatted) blocks.push(shownTexts.flatMap(blocksOf))
  }
  return {
    text: texts.length > 0 ? joined(texts) : undefined,
    rich: blocks.some(({ length }) => length > 0) ? { version: 1, blocks: blocks.flat() } : undefined,
  }
}

/** What stands in one place of a mail. */
interface Passage {
  readonly shown: readonly GmailPart[]
  /** The same in plain text, where the sender gives the choice. */
  readonly plain?: readonly GmailPart[]
}

/**
 * From top to bottom. Some programs put a file where it was dropped and go on behind it, and servers on the way add lines of
 * their own.
 */
function passagesOf(root: GmailPart): Passage[] {
  const isPassage = (part: GmailPart) => isText(part) || part.mimeType === 'multipart/alternative'
  const mail = root.mimeType === 'message/rfc822' ? { parts: root.parts } : root
  return [...partsOf(mail, (part) => (isPassage(part) ? [] : shownTogether(part)))]
    .filter(isPassage)
    .map((part) => (isText(part) ? { shown: [part] } : alternatives(part)))
}

function alternatives(part: GmailPart): Passage {
  const shown = chosenTexts(part, 'text/html')
  const plain = chosenTexts(part, 'text/plain')
  return new Set(plain).isSubsetOf(new Set(shown)) ? { shown } : { shown, plain }
}

/** The texts for who prefers this type, and takes the sender's best where there is none. */
function chosenTexts(root: GmailPart, preferred: string): GmailPart[] {
  const withText = partsAround(root, isText)
  const withPreferred = partsAround(root, (part) => isText(part) && part.mimeType === preferred)
  const shown = (part: GmailPart) => {
    if (part.mimeType !== 'multipart/alternative') return shownTogether(part)
    const { parts = [] } = part
    const choice = parts.find((each) => withPreferred.has(each)) ?? parts.findLast((each) => withText.has(each))
    return choice ? [choice] : []
  }
  return [...partsOf(root, shown)].filter(isText)
}

/** The wanted parts, and all that hold one. */
function partsAround(root: GmailPart, isWanted: (part: GmailPart) => boolean): Set<GmailPart> {
  const found = new Set<GmailPart>()
  for (const part of [...partsOf(root, shownTogether)].reverse()) {
    if (isWanted(part) || part.parts?.some((child) => found.has(child))) found.add(part)
  }
  return found
}

/** One of related parts shows the others where it wants them. Mostly it is the first, but some senders begin with a picture. */
function shownTogether(part: GmailPart): readonly GmailPart[] {
  if (part.mimeType !== 'multipart/related') return ownParts(part)
  const page = part.parts?.find((each) => isText(each) || each.mimeType?.startsWith('multipart/'))
  return page ? [page] : []
}

/** A text part as its sender wrote it. */
interface Written {
  readonly isHtml: boolean
  readonly text: string
}

async function written(parts: readonly GmailPart[], load: Parameters<typeof messageBody>[1]): Promise<Written[]> {
  const texts: Written[] = []
  for (const part of parts) {
    const bytes = await load(part)
    if (bytes) texts.push({ isHtml: isHtml(part), text: Buffer.from(bytes).toString() })
  }
  return texts
}

const isHtml = ({ mimeType }: GmailPart) => mimeType === 'text/html'

/** A longer plain text is never only a notice that there is HTML. */
const NOTICE_LENGTH = 500

/** The sender's own plain text wins if it has a layout and says about what the HTML says. */
function bodyTextOf(shown: readonly Written[], plain: readonly Written[]): string {
  const own = joined(plain.map(textOf))
  const hasLayout = own !== '' && !looksFlattened(own)
  if (hasLayout && withoutLinks(own).length >= NOTICE_LENGTH) return own
  const read = joined(shown.map(textOf))
  return read === '' || (hasLayout && wordsIn(own) * 3 >= wordsIn(read)) ? own : read
}

function textOf({ isHtml, text }: Written): string {
  return isHtml ? htmlToText(text) : text.trim()
}

function wordsIn(text: string): number {
  return withoutLinks(text).match(/[\p{L}\p{N}]+/gu)?.length ?? 0
}

/** Those of newsletters are longer than what stands around them. */
function withoutLinks(text: string): string {
  return text.replace(/https?:\/\/\S+/g, '')
}

function joined(texts: readonly string[]): string {
  return texts.filter((text) => text !== '').join('\n\n')
}

/** Of this text alone: what one leaves open would take in the next. */
function blocksOf({ isHtml, text }: Written): readonly RichMessageBlock[] {
  return richMessageBody(isHtml ? text : textToHtml(text))?.blocks ?? []
}
