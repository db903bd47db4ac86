/** The first characters of a text, without half an emoji at the end: some services refuse a text that has one. */
export function textStart(text: string, maxChars: number): string {
  return text.slice(0, maxChars).replace(/[\uD800-\uDBFF]$/, '')
}

/** A text of at most so many characters, for a line in the journal or a title. */
export function clipped(text: string, maxChars: number): string {
  return text.length > maxChars ? `${textStart(text, maxChars - 1)}…` : text
}
