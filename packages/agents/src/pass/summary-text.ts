/** A text of at most so many characters, for a line in the journal. */
export function clipped(text: string, maxChars: number): string {
  return text.length > maxChars ? `${text.slice(0, maxChars - 1)}…` : text
}

/** A thread as the journal names it: by its subject, in quotation marks. */
export function quotedSubject(subject: string | null, maxChars: number): string {
  return `"${clipped(subject || '(no subject)', maxChars)}"`
}
