import { textStart } from './text-start.ts'

/** Longer markup would keep everybody else in the process waiting for seconds. */
export const READ_LENGTH = 2 * 1024 * 1024

/** An element takes as long to read as hundreds of letters. Even a bare table of figures hardly has so many. */
const READ_ELEMENTS = 135_000
/** The end of a paragraph or a line break that never began makes one, too. */
const ELEMENT = /<(?:[a-z]|\/(?:p|br))/gi

/** Pictures that the sender wrote into the markup. Nothing reads them, and one alone may be longer than a book. */
const WRITTEN_PICTURE = /(["'])\s*data:image\/[^"']*|([=(])data:image\/[^\s"')>]*/gi

/** As much of a mail's HTML as is read. It may end inside a tag, a style sheet or a comment. */
export function firstPart(html: string): { readonly html: string; readonly isCut: boolean } {
  const words = html.length > READ_LENGTH ? html.replace(WRITTEN_PICTURE, '$1$2') : html
  const end = Math.min(READ_LENGTH, endOfElements(words))
  if (end >= words.length) return { html: words, isCut: false }
  return { html: textStart(words, end).replace(/<\/?$/, ''), isCut: true } // a "<" at the very end is text
}

function endOfElements(html: string): number {
  if (html.length < READ_ELEMENTS * '<p>'.length) return html.length
  let elements = 0
  for (const { index } of html.matchAll(ELEMENT)) {
    if (elements === READ_ELEMENTS) return index
    elements++
  }
  return html.length
}

/** The last words of a mail that was cut. */
export const END_IS_MISSING = 'The end is missing here, because the whole is too long to keep.'
