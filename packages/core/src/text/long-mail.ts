import { textStart } from './text-start.ts'

/** Longer markup would keep everybody else in the process waiting for seconds. */
const READ_LENGTH = 2 * 1024 * 1024

/** Pictures that the sender wrote into the markup. Nothing reads them, and one alone may be longer than a book. */
const WRITTEN_PICTURE = /(["'])\s*data:image\/[^"']*|([=(])data:image\/[^\s"')>]*/gi

/** As much of a mail's HTML as is read. It may end inside a tag, a style sheet or a comment. */
export function firstPart(html: string): { readonly html: string; readonly isCut: boolean } {
  if (html.length <= READ_LENGTH) return { html, isCut: false }
  const words = html.replace(WRITTEN_PICTURE, '$1$2')
  const isCut = words.length > READ_LENGTH
  return { html: isCut ? textStart(words, READ_LENGTH).replace(/<\/?$/, '') : words, isCut } // a "<" at the very end is text
}

/** The last words of a mail that was cut. */
export const END_IS_MISSING = 'The end is missing here, because the whole is too long to keep.'
