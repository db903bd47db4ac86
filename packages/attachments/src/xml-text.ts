/** What the tags of a part stand for in its text. All others stand for nothing. */
const MARKS = {
  word: new Map([
    ['w:tab', '\t'],
    ['w:br', '\n'],
    ['/w:t', ' '],
    ['/w:p', '\n'],
  ]),
  presentation: new Map([
    ['a:br', '\n'],
    ['/a:t', ' '],
    ['/a:p', '\n'],
  ]),
}

/**
 * What was deleted while changes are tracked, and the commands behind fields. A price changed from 100 to 200 would read
 * as 100200.
 */
const UNSEEN = /<w:(?:delText|instrText|delInstrText)\b[^>]*>[^<]*/g

/** The text of one XML part of a Word document or a presentation. */
export function xmlText(xml: string, kind: keyof typeof MARKS): string {
  // A tag that never ends is text. To look for the end of each of them would take forever.
  const tagsEnd = xml.lastIndexOf('>') + 1
  const withoutTags =
    xml
      .slice(0, tagsEnd)
      .replace(UNSEEN, '')
      .replace(/<(\/?[^\s/>]*)[^>]*>/g, (_tag, name) => MARKS[kind].get(name) ?? '') + xml.slice(tagsEnd)
  return decodeEntities(withoutTags)
    .replace(/(?<![ \t])[ \t]+\n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

const NAMED = new Map([
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['amp', '&'],
])

/** Fails on a number that is no character. */
export function decodeEntities(text: string): string {
  return text.replace(
    /&(?:(lt|gt|quot|apos|amp)|#(\d+)|#x([\da-f]+));/gi,
    (reference, name?: string, decimal?: string, hexadecimal?: string) => {
      if (name) return NAMED.get(name) ?? reference
      return String.fromCodePoint(decimal ? Number(decimal) : Number.parseInt(hexadecimal ?? '', 16))
    },
  )
}
