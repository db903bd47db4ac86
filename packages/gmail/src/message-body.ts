import { setImmediate } from 'node:timers/promises'
import { type HtmlContent, readHtml } from '@tolvane/core/text/html-text.ts'
import { type RichMessageBody, richMessageBody, richMessageContentIds } from '@tolvane/core/text/rich-message.ts'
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
  const read: HtmlContent[] = []
  for (const { shown, plain = [] } of passagesOf(root)) {
    await setImmediate() // each may be as long as a mail
    read.push(...whatSaysMore(await contentsOf(shown, load), await contentsOf(plain, load)))
  }
  const blocksOf = ({ text, rich = richMessageBody(textToHtml(text)) }: HtmlContent) => rich?.blocks ?? []
  return {
    text: read.length > 0 ? textOf(read) : undefined,
    rich: read.some(({ rich }) => rich) ? { version: 1, blocks: read.flatMap(blocksOf) } : undefined,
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

/** Each part by itself: what one leaves open would take in the next. */
async function contentsOf(
  parts: readonly GmailPart[],
  load: Parameters<typeof messageBody>[1],
): Promise<HtmlContent[]> {
  const contents: HtmlContent[] = []
  for (const part of parts) {
    const bytes = await load(part)
    if (!bytes) continue
    const written = Buffer.from(bytes).toString()
    contents.push(part.mimeType === 'text/html' ? readHtml(written) : { text: written.trim() })
  }
  return contents
}

/**
 * The HTML, unless that is little but pictures from outside, which nobody sees here. What is chosen is read by the user and the
 * agents alike: else a stranger could write to them in the plain text, behind the user's back.
 */
function whatSaysMore(shown: HtmlContent[], plain: HtmlContent[]): HtmlContent[] {
  const seen = shown.filter(({ rich }) => rich)
  const showsImages = seen.some(({ rich }) => richMessageContentIds(rich).length > 0)
  return showsImages || wordsIn(plain) <= 3 * wordsIn(seen) ? shown : plain
}

function wordsIn(contents: readonly HtmlContent[]): number {
  const text = textOf(contents).replace(/https?:\/\/\S+/g, '')
  return text.match(/[\p{L}\p{N}]+/gu)?.length ?? 0
}

function textOf(contents: readonly HtmlContent[]): string {
  return contents.flatMap(({ text }) => text || []).join('\n\n')
}
