import { textStart } from '@tolvane/core/text/text-start.ts'

/** A text of at most so many characters, for a line in the journal or a title. */
export function clipped(text: string, maxChars: number): string {
  return text.length > maxChars ? `${textStart(text, maxChars - 1)}…` : text
}

/** A thread as the journal names it: by its subject, in quotation marks. */
export function quotedSubject(subject: string | null, maxChars: number): string {
  return `"${clipped(subject || '(no subject)', maxChars)}"`
}
