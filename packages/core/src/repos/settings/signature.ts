/** Counted as a text field counts them. */
export const SIGNATURE_MAX_CHARS = 4000

/** What is kept of a signature that the user wrote: indentation stays, blank lines around it and trailing space don't. */
export function cleanSignature(text: string): string {
  const lines = text
    .replace(/\r\n?/g, '\n')
    .split('\n')
    .map((line) => line.trimEnd())
  const start = lines.findIndex((line) => line !== '')
  if (start === -1) return ''
  return lines
    .slice(start)
    .join('\n')
    .trimEnd()
    .slice(0, SIGNATURE_MAX_CHARS)
    .replace(/[\uD800-\uDBFF]$/, '') // the cut may have halved an emoji
    .trimEnd()
}
