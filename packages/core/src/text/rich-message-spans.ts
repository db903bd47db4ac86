import type { RichMessageSpan } from './rich-message-types.ts'

/** A break the sender asked for. In the HTML's own text a line feed is a mere space, so the two must be told apart. */
export const HARD_BREAK = '\0'

type ImageSpan = Extract<RichMessageSpan, { kind: 'image' }>
type TextSpan = Exclude<RichMessageSpan, ImageSpan>

/** The spans of one paragraph as they are kept: white space as a browser shows it, no two neighbours alike. */
export function compactSpans(spans: readonly RichMessageSpan[], preformatted = false): RichMessageSpan[] {
  // Joined first, so that a run of white space cut in two by a tag or a comment is still one run.
  const read = joinAlike(spans).map((span) => {
    if (span.kind === 'image') return span
    const text = preformatted ? span.text.replaceAll('\r', '') : span.text.replace(/\s+/g, ' ')
    return withText(span, text.replaceAll(HARD_BREAK, '\n'))
  })
  return finishSpans(preformatted ? read : withSingleSpaces(read))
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
  return finishSpans(
    spans.map((span) => (span.kind === 'image' ? span : withText(span, span.text.replace(/\r\n?/g, '\n')))),
  )
}

/** No space around a line feed, one blank line at most, nothing blank at either end. */
function finishSpans(spans: readonly RichMessageSpan[]): RichMessageSpan[] {
  // A text span in here is a piece of one line, or one line feed.
  const pieces: RichMessageSpan[] = []
  let lineFeeds = 0
  for (const span of spans) {
    if (span.kind === 'image') {
      pieces.push(span)
      lineFeeds = 0
      continue
    }
    for (const [index, line] of span.text.split('\n').entries()) {
      if (index > 0) {
        dropSpaceAtEnd(pieces)
        lineFeeds += 1
        if (lineFeeds <= 2) pieces.push(withText(span, '\n'))
      }
      const text = lineFeeds > 0 ? line.trimStart() : line
      if (text === '') continue
      pieces.push(withText(span, text))
      lineFeeds = 0
    }
  }
  return joinAlike(joinAlike(trimPieces(pieces)).map(withoutBlankLink))
}

/** The break behind a linked image is part of the link. By itself it would be one that nobody sees, but Tab stops at. */
function withoutBlankLink(span: RichMessageSpan): RichMessageSpan {
  if (span.kind !== 'link' || span.text.trim() !== '') return span
  const { href: _, ...text } = span
  return { ...text, kind: 'text' }
}

function dropSpaceAtEnd(pieces: RichMessageSpan[]): void {
  for (let last = pieces.at(-1); last && last.kind !== 'image' && last.text !== '\n'; last = pieces.at(-1)) {
    pieces.pop()
    const text = last.text.trimEnd()
    if (text === '') continue
    pieces.push(withText(last, text))
    return
  }
}

function trimPieces(pieces: readonly RichMessageSpan[]): RichMessageSpan[] {
  const isBlank = (span: RichMessageSpan) => span.kind !== 'image' && span.text.trim() === ''
  const first = pieces.findIndex((span) => !isBlank(span))
  const last = pieces.findLastIndex((span) => !isBlank(span))
  return pieces.slice(first, last + 1).map((span, index) => {
    if (span.kind === 'image') return span
    const text = index === 0 ? span.text.trimStart() : span.text
    return withText(span, index === last - first ? text.trimEnd() : text)
  })
}

function joinAlike(spans: readonly RichMessageSpan[]): RichMessageSpan[] {
  const joined: RichMessageSpan[] = []
  for (const span of spans) {
    const last = joined.at(-1)
    if (last && last.kind !== 'image' && span.kind !== 'image' && looksLike(last, span)) {
      joined[joined.length - 1] = withText(last, last.text + span.text)
    } else {
      joined.push(span)
    }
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
