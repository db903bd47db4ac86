import { setImmediate } from 'node:timers/promises'
import { type HtmlContent, readHtml } from '@tolvane/core/text/html-text.ts'
import { richBodyToText } from '@tolvane/core/text/rich-body-text.ts'
import { richMessageBody } from '@tolvane/core/text/rich-message.ts'
import { normaliseContentId, richMessageContentIds } from '@tolvane/core/text/rich-message-images.ts'
import { textToHtml } from '@tolvane/core/text/text-to-html.ts'
import { headerOf } from './gmail-attachments.ts'
import type { GmailPart } from './gmail-records.ts'
import { isText, ownParts, partsOf } from './message-parts.ts'

interface Content extends HtmlContent {
  readonly isPlain?: true
}

type Load = (part: GmailPart) => Promise<Uint8Array | null>

/** What the reader shows of a mail. `load` gives a part's bytes, or null when there are none. */
export async function messageBody(root: GmailPart, load: Load): Promise<HtmlContent> {
  const read: Content[] = []
  for (const { shown, plain = [] } of passagesOf(root)) {
    await setImmediate() // each may be as long as a mail
    read.push(...whatSaysMore(await contentsOf(shown, load), await contentsOf(plain, load)))
  }
  const seen = read.filter(isSeen)
  if (seen.every(({ isPlain }) => isPlain)) return { text: textOf(seen.length > 0 ? seen : read) }
  const blocks = seen.flatMap(({ text, rich = richMessageBody(textToHtml(text)) }) => rich?.blocks ?? [])
  return { text: richBodyToText({ version: 1, blocks }), rich: { version: 1, blocks } }
}

/** A sender can also hide all that a part says. */
function isSeen({ isPlain, text, rich }: Content): boolean {
  return isPlain ? text !== '' : rich !== undefined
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

/**
 * One of related parts shows the others where it wants them: the one that `start` names, or else the first. Some senders begin
 * with a picture all the same.
 */
function shownTogether(part: GmailPart): readonly GmailPart[] {
  if (part.mimeType !== 'multipart/related') return ownParts(part)
  const pages = (part.parts ?? []).filter((each) => isText(each) || each.mimeType?.startsWith('multipart/'))
  const start = /;\s*start\s*=\s*"?([^";]+)/i.exec(headerOf(part, 'content-type'))?.[1]
  const isStart = (page: GmailPart) =>
    start !== undefined && normaliseContentId(headerOf(page, 'content-id')) === normaliseContentId(start)
  const page = pages.find(isStart) ?? pages[0]
  return page ? [page] : []
}

/** Each part by itself: what one leaves open would take in the next. */
async function contentsOf(parts: readonly GmailPart[], load: Load): Promise<Content[]> {
  const contents: Content[] = []
  for (const part of parts) {
    const bytes = await load(part)
    if (!bytes) continue
    const written = Buffer.from(bytes).toString()
    contents.push(part.mimeType === 'text/html' ? readHtml(written) : { text: written.trim(), isPlain: true })
  }
  return contents
}

/**
 * The HTML, unless that is little but pictures from outside, which nobody sees here. What is chosen is read by the user and the
 * agents alike: else a stranger could write to them in the plain text, behind the user's back.
 */
function whatSaysMore(shown: readonly Content[], plain: readonly Content[]): readonly Content[] {
  const seen = shown.filter(isSeen)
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
