import { clipped } from '@tolvane/core/text/text-start.ts'

/** A thread as the journal names it: by its subject, in quotation marks. */
export function quotedSubject(subject: string | null, maxChars: number): string {
  return `"${clipped(subject || '(no subject)', maxChars)}"`
}
