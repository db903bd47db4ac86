import { decodeEntity } from './html-entities.ts'
import { type Match, replaceElements, replaceTags, searchAhead } from './html-scan.ts'
import { ListCounter } from './list-numbers.ts'
import { END_IS_MISSING, firstPart } from './long-mail.ts'
import { addressBehind } from './mail-link.ts'
import { raisedText } from './raised-text.ts'
import {
  BUTTON_PARTS,
  FONT_SIZE,
  HIDDEN_FROM_OUTLOOK,
  HIDDEN_STYLE,
  NO_FONT_SIZE,
  OWN_LINE,
  STRUCK,
} from './style-patterns.ts'
import { escapeHtml } from './text-to-html.ts'

/**
 * A sender's HTML as text that keeps its layout in line breaks. The plain-text reader reads these marks back: a bullet
 * before a list item, asterisks around stressed words, a link's address in parentheses behind its label. What was struck out
 * stands between tildes, or it would read as valid. There is no tree: the steps are replacements in the text, and their order decides what malformed HTML reads like.
 */
export function htmlToText(html: string): string {
  const part = firstPart(html)
  const content = withoutDiscarded(withPlainTagEnds(withoutComments(part.isCut ? part.html + CLOSINGS : part.html)))
  // A mail that hides all it says is still better read than blank.
  const text = laidOut(withoutHidden(content)) || laidOut(content)
  return part.isCut ? `${text}\n\n${END_IS_MISSING}`.trim() : text
}

const FLATTENED_LINE = 600

/** Whether a plain-text part is only a platform's HTML with the tags cut out, so that its layout is lost. */
export function looksFlattened(text: string): boolean {
  return text.split('\n').some((line) => line.length > FLATTENED_LINE)
}

function withoutComments(html: string): string {
  const parts: string[] = []
  let done = 0
  for (let start = html.indexOf('<!--'); start >= 0; start = html.indexOf('<!--', done)) {
    const end = html.indexOf('-->', start + 4)
    if (end < 0) break
    parts.push(html.slice(done, start), ' ')
    done = end + 3
  }
  return parts.join('') + html.slice(done)
}

/** A tag whose quotes are whole. Each of its parts begins with a sign that no other can take, so it is read once. */
const QUOTING_TAG = /<[a-z][^<>"']*(?:(?:"[^"<]*"|'[^'<]*')[^<>"']*)+>/gi

/** All that follows takes the next ">" for a tag's end, also the one in `alt="Shop now >"`. */
function withPlainTagEnds(html: string): string {
  return html.replace(QUOTING_TAG, (tag) => `${tag.slice(0, -1).replaceAll('>', '&gt;')}>`)
}

const DISCARDED = ['script', 'style', 'head', 'title', 'noscript', 'template', 'svg']

/** Close whatever the cut left open. A comment or style sheet without an end would be read as text. */
const CLOSINGS = `<!-- -->${DISCARDED.map((name) => `</${name}>`).join('')}`

function withoutDiscarded(html: string): string {
  return replaceElements(html, DISCARDED, () => ' ')
}

const HIDDEN = ['div', 'span', 'p', 'td', 'table', 'tr', 'a']
const HIDING = styleAttribute(HIDDEN_STYLE)
const HIDING_FROM_OUTLOOK = styleAttribute(HIDDEN_FROM_OUTLOOK)
const SHRINKING = styleAttribute(NO_FONT_SIZE)
const SHOWN_ALL_THE_SAME = new RegExp(`${FONT_SIZE.source}|<img\\b`, 'i')

function withoutHidden(html: string): string {
  const hiding = searchAhead(html, HIDING)
  const hidingFromOutlook = searchAhead(html, HIDING_FROM_OUTLOOK)
  const shrinking = searchAhead(html, SHRINKING)
  const shown = searchAhead(html, SHOWN_ALL_THE_SAME)
  return replaceElements(html, HIDDEN, ({ name, nameEnd, tagEnd, closing }) => {
    const isHidden =
      startsBefore(tagEnd, hiding(nameEnd)) ||
      (!BUTTON_PARTS.has(name) && startsBefore(tagEnd, hidingFromOutlook(nameEnd))) ||
      (startsBefore(tagEnd, shrinking(nameEnd)) && !startsBefore(closing, shown(tagEnd)))
    return isHidden ? ' ' : null
  })
}

/** Within one tag. Were the closing quote looked for last, it would be searched again from every declaration. */
function styleAttribute(declaration: RegExp): RegExp {
  return new RegExp(`style\\s*=\\s*"(?=[^">]*")[^">]*(?:${declaration.source})`, 'i')
}

function startsBefore(position: number, match: Match | null): boolean {
  return match !== null && match.start < position
}

/** The edge of something that stands on lines of its own. Wherever edges meet, or a line ends anyway, they part it once. */
const LINE_EDGE = '\v'

const BREAK = /<br\b[^>]*>/gi
const ITEM_OPEN = /<li\b[^>]*>/gi
const LIST_TAG = /<(\/?)(ol|ul|li)\b([^>]*)>/gi
/** Between an item's mark and its words, which may begin with a block of their own. */
const MARK_END = '\x0e'
const MARK_GAP = new RegExp(`${MARK_END}\\s*`, 'g')
const ITEM_CLOSE = /<\/li\s*>/gi
const BLOCK =
  /<\/?(?:p|div|h[1-6]|ul|ol|dl|blockquote|pre|section|article|aside|header|footer|nav|main|figure|figcaption|address|form|fieldset|details|summary|hr|center|body|html)\b[^>]*>/gi
const CELL_CLOSE = /<\/(?:td|th|dt|dd|caption)\s*>/gi
/** It need not be written: the next cell then begins right behind the words of this one. */
const CELL_OPEN = /<(?:td|th|dt|dd)\b[^>]*>/gi
const CELL_START = '\f'
const CELL_START_BEHIND_WORDS = /(?<=\S *)\f/g
const FRAME = /<\/?(?:table|thead|tbody|tfoot|tr|colgroup)\b[^>]*>/gi
/** Before anything else, as in "2 < 3", the sign is text. */
const TAG = /<[a-z/!?][^>]*>/gi
const ENTITY = /&(#\d{1,7}|#x[\da-f]{1,6}|[a-z][a-z\d]{1,31});/gi

function laidOut(html: string): string {
  // The source's own line breaks go first, so that every line break from here on comes from a tag.
  let text = html.replace(/\s+/g, ' ')
  text = withOwnLines(text)
  text = withAddresses(text)
  text = withRaisedFigures(text)
  text = withStrokes(text)
  text = withStress(text)
  text = withItemMarks(text)
  text = replaceTags(text, BREAK, '\n')
  text = replaceTags(text, ITEM_CLOSE, LINE_EDGE)
  text = replaceTags(text, BLOCK, '\n\n')
  text = replaceTags(text, CELL_CLOSE, '\n')
  text = replaceTags(text, CELL_OPEN, CELL_START)
  text = replaceTags(text, FRAME, '\n')
  text = replaceTags(text, TAG, '').replace(CELL_START_BEHIND_WORDS, '\n')
  // Decoded after the last tag is gone: an encoded "<" is text.
  text = decoded(text)
  return text
    .split('\n')
    .flatMap(linesOf)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .replace(MARK_GAP, ' ')
    .trim()
}

/** What stands between two line breaks, cut where edges lie in it. */
function linesOf(text: string): string[] {
  const lines = text.split(LINE_EDGE).map((line) => line.replace(/\s+/g, ' ').trim())
  return lines.length === 1 ? lines : lines.filter((line) => line !== '')
}

const INLINE = ['a', 'span', 'b', 'strong', 'i', 'em', 'font', 'small', 'label']
const ON_OWN_LINE = styleAttribute(OWN_LINE)

function withOwnLines(html: string): string {
  const ownLine = searchAhead(html, ON_OWN_LINE)
  return replaceElements(html, INLINE, ({ start, nameEnd, tagEnd, end }) =>
    startsBefore(tagEnd, ownLine(nameEnd)) ? LINE_EDGE + html.slice(start, end) + LINE_EDGE : null,
  )
}

function withAddresses(html: string): string {
  return replaceElements(html, ['a'], ({ nameEnd, tagEnd, closing }) => {
    const inner = html.slice(tagEnd, closing)
    return withEdgesOf(inner, anchorText(html.slice(nameEnd, tagEnd - 1), inner))
  })
}

const HREF = /href\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+))/i
const ALT = /\balt\s*=\s*(?:"([^"]*)"|'([^']*)')/i

function anchorText(attributes: string, inner: string): string {
  const address = firstGroup(HREF.exec(attributes))
  const words = replaceTags(inner, TAG, ' ').replace(/\s+/g, ' ').trim()
  const label = words || firstGroup(ALT.exec(inner)).trim()
  if (!/^https?:\/\//i.test(address))
    return label && label + escapeHtml(addressBehind(decoded(label), decoded(address)))
  // Without the spaces two such links side by side, as under the icons of a footer, would make one that leads nowhere.
  return label === '' ? ` ${address} ` : `${label} ( ${address} )`
}

function decoded(text: string): string {
  return text.replace(ENTITY, decodeEntity)
}

function firstGroup(match: RegExpExecArray | null): string {
  return match?.slice(1).find((group) => group !== undefined) ?? ''
}

/** Stars around words in bold, unless another tag or a line break stands among them. */
function withStress(html: string): string {
  const tags = searchAhead(html, /</)
  return replaceElements(html, ['b', 'strong'], ({ start, tagEnd, closing, end }) => {
    if (tags(tagEnd)?.start !== closing) return null
    const inner = html.slice(tagEnd, closing)
    const words = inner.trim()
    return /^$|[\n\v]/.test(words) ? html.slice(start, end) : withEdgesOf(inner, `*${words}*`)
  })
}

const MOST_RAISED = 100

/** Raised figures as such, or "20 m²" would read "20 m2", and cents behind a price make it another one. */
function withRaisedFigures(html: string): string {
  return replaceElements(html, ['sup'], ({ tagEnd, closing }) => {
    if (closing - tagEnd > MOST_RAISED) return null
    const words = replaceTags(html.slice(tagEnd, closing), TAG, '')
    return raisedText(words) === words ? null : raisedText(words)
  })
}

const STRIKING = styleAttribute(STRUCK)
const END_OF_LINE = /(?:<br\b[^<>]*>| )+$/i

/** Tildes around what is struck out. */
function withStrokes(html: string): string {
  const striking = searchAhead(html, STRIKING)
  return replaceElements(html, ['s', 'strike', 'del', 'span', 'font', 'p'], ({ name, nameEnd, tagEnd, closing }) => {
    if (['span', 'font', 'p'].includes(name) && !startsBefore(tagEnd, striking(nameEnd))) return null
    const inner = html.slice(tagEnd, closing)
    if (replaceTags(inner, TAG, '').trim() === '') return inner
    const struck = inner.trimStart()
    const end = END_OF_LINE.exec(struck.slice(-100))?.[0] ?? ''
    return `${inner.slice(0, -struck.length)}~~${struck.slice(0, struck.length - end.length)}~~${end}`
  })
}

/** A bullet or, in an ordered list, the number that the sender sees. */
function withItemMarks(html: string): string {
  const counters: (ListCounter | null)[] = []
  const end = html.lastIndexOf('>') + 1 // behind it no tag can end, and each would be searched for its end in vain
  const marked = html.slice(0, end).replace(LIST_TAG, (tag, slash: string, name: string, attributes: string) => {
    if (name.toLowerCase() === 'li') {
      if (slash !== '') return tag
      const mark = counters.at(-1)?.mark(attributeIn(attributes, 'value')) ?? '•'
      return `\n${mark}${MARK_END}`
    }
    if (slash !== '') counters.pop()
    else counters.push(name.toLowerCase() === 'ol' ? new ListCounter((each) => attributeIn(attributes, each)) : null)
    return tag
  })
  return marked + html.slice(end)
}

function attributeIn(attributes: string, name: string): string {
  if (!attributes.includes('=')) return ''
  return firstGroup(new RegExp(String.raw`\b${name}\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+))`, 'i').exec(attributes))
}

const IMAGE = /<img\b[^>]*>/gi
const LINE_TAG = new RegExp([ITEM_OPEN, BLOCK, CELL_CLOSE, FRAME].map(({ source }) => source).join('|'), 'gi')

/**
 * The text between the white space and the line breaks that lie at the edges of what it stands for. They part words, also
 * when they are inside another tag: `<a><i>here</i><br></a>now`.
 */
function withEdgesOf(inner: string, text: string): string {
  let shown = replaceTags(inner, IMAGE, '-')
  shown = replaceTags(shown, BREAK, '\n')
  shown = replaceTags(shown, LINE_TAG, LINE_EDGE)
  shown = replaceTags(shown, TAG, '')
  const start = shown.length - shown.trimStart().length
  return shown.slice(0, start) + text + shown.slice(Math.max(start, shown.trimEnd().length))
}
