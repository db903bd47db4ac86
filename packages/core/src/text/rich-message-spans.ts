import { isBlank } from './legible-text.ts'
import type { RichMessageImage, RichMessageSpan } from './rich-message-types.ts'

/** A break the sender asked for. In the HTML's own text a line feed is a mere space, so the two must be told apart. */
export const HARD_BREAK = '\0'

type TextSpan = Exclude<RichMessageSpan, RichMessageImage>

/** The spans of one paragraph as they are kept: white space as a browser shows it, no two neighbours alike. */
export function compactSpans(spans: readonly RichMessageSpan[], preformatted = false): RichMessageSpan[] {
  // Joined first, so that a run of white space cut in two by a tag or a comment is still one run.
  const read = joinAlike(spans).map((span) => {
    if (span.kind === 'image') return span
    const text = preformatted ? span.text.replaceAll('\r', '') : span.text.replace(/\s+/g, ' ')
    return withText(span, text.replaceAll(HARD_BREAK, '\n'))
  })
  return finished(preformatted ? read : withSingleSpaces(read))
}

/** A space on both sides of a tag, as in `<b>Total: </b> 53`, shows as one. */
function withSingleSpaces(spans: readonly RichMessageSpan[]): RichMessageSpan[] {
  let endsInSpace = false
  return spans.map((span) => {
    const text = span.kind === 'image' ? '' : span.text
    const isDoubled = endsInSpace && text.startsWith(' ')
    endsInSpace = text.endsWith(' ')
    return span.kind !== 'image' && isDoubled ? withText(span, text.slice(1)) : span
  })
}

/** Stored spans are finished already, unless another hand wrote them. */
export function compactStoredSpans(spans: readonly RichMessageSpan[]): RichMessageSpan[] {
  const read = spans.map((span) => (span.kind === 'image' ? span : withText(span, span.text.replace(/\r\n?/g, '\n'))))
  return finished(read)
}

/** No space around a line feed, one blank line at most, nothing blank at either end. Empty where nothing is seen. */
function finished(spans: readonly RichMessageSpan[]): RichMessageSpan[] {
  if (spans.length === 1 && spans[0].kind !== 'image') {
    const text = tidyWords(spans[0].text.trim())
    return isBlank(text) ? [] : [withText(spans[0], text)]
  }
  const tidy: RichMessageSpan[] = []
  /** The white space since the last word or image, which may be spread over many spans. */
  let gap: TextSpan[] = []
  const add = (span: RichMessageSpan) => {
    for (const space of tidy.length > 0 ? tidyGap(gap) : []) tidy.push(space)
    tidy.push(span)
    gap = []
  }
  for (const span of spans) {
    if (span.kind === 'image') {
      add(span)
      continue
    }
    const words = span.text.trim()
    const start = span.text.length - span.text.trimStart().length
    gap.push(withText(span, span.text.slice(0, start)))
    if (words === '') continue
    add(withText(span, tidyWords(words)))
    gap.push(withText(span, span.text.slice(start + words.length)))
  }
  const isSeen = tidy.some((span) => span.kind === 'image' || !isBlank(span.text))
  return isSeen ? joinAlike(joinAlike(tidy).map(withoutBlankLink)) : []
}

function tidyGap(gap: readonly TextSpan[]): TextSpan[] {
  const first = gap.find(({ text }) => text.includes('\n'))
  if (!first) return gap.filter(({ text }) => text !== '')
  return [withText(first, tidySpace(gap.map(({ text }) => text).join('')))]
}

function tidyWords(text: string): string {
  return text.includes('\n') ? text.replace(/\s+/g, tidySpace) : text
}

function tidySpace(space: string): string {
  const lineFeed = space.indexOf('\n')
  if (lineFeed < 0) return space
  return space.includes('\n', lineFeed + 1) ? '\n\n' : '\n'
}

/** The break behind a linked image is part of the link. By itself it would be one that nobody sees, but Tab stops at. */
function withoutBlankLink(span: RichMessageSpan): RichMessageSpan {
  return span.kind === 'link' && isBlank(span.text) ? withoutLink(span) : span
}

export function withoutLink(span: RichMessageSpan): RichMessageSpan {
  const { href: _, ...rest } = { href: undefined, ...span }
  return rest.kind === 'link' ? { ...rest, kind: 'text' } : rest
}

function joinAlike(spans: readonly RichMessageSpan[]): RichMessageSpan[] {
  const joined: RichMessageSpan[] = []
  for (let start = 0, end = 0; start < spans.length; start = end) {
    const first = spans[start]
    let text = first.kind === 'image' ? '' : first.text
    for (end = start + 1; end < spans.length; end++) {
      const next = spans[end]
      if (first.kind === 'image' || next.kind === 'image' || !looksLike(first, next)) break
      text += next.text
    }
    joined.push(first.kind === 'image' ? first : withText(first, text))
  }
  return joined
}

function looksLike(a: TextSpan, b: TextSpan): boolean {
  const href = (span: TextSpan) => (span.kind === 'link' ? span.href : null)
  return a.bold === b.bold && a.italic === b.italic && a.struck === b.struck && href(a) === href(b)
}

function withText(span: TextSpan, text: string): TextSpan {
  return text === span.text ? span : { ...span, text }
}
