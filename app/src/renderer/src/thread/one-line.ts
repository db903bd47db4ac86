import { messageSpans } from '#shared/text/message-spans.ts'

const LONGEST = 150
/** A line that is cut loses a few characters more, so that the ellipsis never stands for a letter or two. */
const CUT = 147

/** The beginning of a message's text on a single line. */
export function oneLine(text: string): string {
  const line = plainWords(text).replace(/\s+/g, ' ').trim()
  if (line.length <= LONGEST) return line
  const start = line.slice(0, CUT).replace(/[\ud800-\udbff]$/, '') // half an emoji shows as a box
  return `${start.trimEnd()}…`
}

/** Without the marks that the text keeps its look in, the addresses behind links, and what the sender has struck out. */
function plainWords(text: string): string {
  const words = text
    .replace(/^(?:> ?)+/gm, '')
    .replace(/(?<!~)~~(?=[^\s~])[^~\n]+~~(?!~)/g, '')
    .replace(/ \( https?:\/\/\S+ \)/g, '')
  return messageSpans(words)
    .map((span) => ('href' in span ? span.label : span.text))
    .join('')
}
