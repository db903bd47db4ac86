/** The first characters of a text, without half an emoji at the end: some services refuse a text that has one. */
export function textStart(text: string, maxChars: number): string {
  return text.slice(0, maxChars).replace(/[\uD800-\uDBFF]$/, '')
}
