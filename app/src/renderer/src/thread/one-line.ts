const LONGEST = 150
/** A line that is cut loses a few characters more, so that the ellipsis never stands for a letter or two. */
const CUT = 147

/** The beginning of the text on a single line. */
export function oneLine(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim()
  if (line.length <= LONGEST) return line
  const start = line.slice(0, CUT).replace(/[\ud800-\udbff]$/, '') // half an emoji shows as a box
  return `${start.trimEnd()}…`
}
