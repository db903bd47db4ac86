import { textStart } from '@tolvane/core/text/text-start.ts'

export const MAX_FILE_BYTES = 12 * 1024 * 1024
export const MAX_FILE_TEXT_CHARS = 14_000

/** A name or a cell as part of one line. */
export function oneLine(text: string): string {
  return text.replace(/[\r\n\t]+/g, ' ').trim()
}

export function clipped(text: string, maxChars = MAX_FILE_TEXT_CHARS): string {
  return text.length > maxChars ? `${textStart(text, maxChars)}\n[…attachment content truncated]` : text
}

/** Blocks of a text, with an empty line between them. */
export function joined(blocks: readonly string[]): string {
  return blocks.join('\n\n')
}

/** Whether there is enough text already, so that the rest of the file need not be read. */
export function isFull(blocks: readonly string[]): boolean {
  return joined(blocks).length >= MAX_FILE_TEXT_CHARS
}

export function byteSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`
}
