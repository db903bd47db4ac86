import type { RichMessageImage, RichMessageSpan } from './rich-message-types.ts'

/** A break the sender asked for. In the HTML's own text a line feed is a mere space, so the two must be told apart. */
export const HARD_BREAK = '\0'

type TextSpan = Exclude<RichMessageSpan, RichMessageImage>

/** The spans of one paragraph as they are kept: white space as a browser shows it, no two neighbours alike. */
export function compactSpans(spans: readonly RichMessageSpan[], preformatted = false): RichMessageSpan[] {
  return finished(withTidyLines(withShownSpace(spans, preformatted)))
}

function withShownSpace(spans: readonly RichMessageSpan[], preformatted = false): readonly RichMessageSpan[] {
  // Joined first, so that a run of white space cut in two by a tag or a comment is still one run.
  const read = joinAlike(spans).map((span) => {
    if (span.kind === 'image') return span
    const text = preformatted ? span.text.replaceAll('\r', '') : span.text.replace(/\s+/g, ' ')
    return withText(span, text.replaceAll(HARD_BREAK, '\n'))
  })
  return preformatted ? read : withSingleSpaces(read)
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
  return finished(withTidyLines(read))
}

/** No space around a line feed, and one blank line at most. */
function withTidyLines(spans: readonly RichMessageSpan[]): RichMessageSpan[] {
  const tidy: RichMessageSpan[] = []
  /** How many line feeds the last span ends in. Behind one there is no space. */
  let lineFeeds = 0
  for (const span of spans) {
    if (span.kind === 'image') {
      tidy.push(span)
      lineFeeds = 0
      continue
    }
    const text = span.text
      .replace(/(?<![^\S\n])[^\S\n]+(?=\n)/g, '')
      .replace(/\n\s+/g, (run) => (run.lastIndexOf('\n') > 0 ? '\n\n' : '\n'))
    const words = text.trimStart()
    const feedsBefore = text.startsWith('\n') ? text.length - words.length : 0
    if (feedsBefore > 0) dropSpaceAtEnd(tidy)
    const added = Math.min(feedsBefore, 2 - lineFeeds)
    const start = feedsBefore + lineFeeds > 0 ? '\n'.repeat(added) : text.slice(0, text.length - words.length)
    if (start + words !== '') tidy.push(withText(span, start + words))
    lineFeeds = words === '' ? lineFeeds + added : words.length - words.replace(/\n+$/, '').length
  }
  return tidy
}

/** Nothing blank at either end. */
function finished(pieces: readonly RichMessageSpan[]): RichMessageSpan[] {
  return joinAlike(joinAlike(trimPieces(pieces)).map(withoutBlankLink))
}

/** The break behind a linked image is part of the link. By itself it would be one that nobody sees, but Tab stops at. */
function withoutBlankLink(span: RichMessageSpan): RichMessageSpan {
  return span.kind === 'link' && span.text.trim() === '' ? withoutLink(span) : span
}

export function withoutLink(span: RichMessageSpan): RichMessageSpan {
  const { href: _, ...rest } = { href: undefined, ...span }
  return rest.kind === 'link' ? { ...rest, kind: 'text' } : rest
}

function dropSpaceAtEnd(pieces: RichMessageSpan[]): void {
  for (let last = pieces.at(-1); last && last.kind !== 'image' && !last.text.endsWith('\n'); last = pieces.at(-1)) {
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
