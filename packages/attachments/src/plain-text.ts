/*
 * Decodes a text file as UTF-8 and clips it, after turning away content that doesn't look like
 * text.
 */
import { htmlToText } from '@tolvane/core/text/html-text.ts'
import { extensionOf } from './file-types.ts'
import { clipped } from './layout.ts'

const MAX_UNREADABLE_SHARE = 0.01

export function plainFileText(filename: string, bytes: Uint8Array): string {
  if (bytes.includes(0)) return '[Binary-looking content; text extraction refused.]'
  // The decoder doesn't throw on bad bytes but puts U+FFFD in their place, which the next check
  // counts: 2 in 100 characters are refused.
  const text = new TextDecoder().decode(bytes).replaceAll('\r', '')
  if (unreadableShare(text) > MAX_UNREADABLE_SHARE) return '[Content is not valid UTF-8 text.]'
  const isHtml = ['.html', '.htm'].includes(extensionOf(filename))
  return clipped(isHtml ? htmlToText(text) : text)
}

function unreadableShare(text: string): number {
  return (text.split('\ufffd').length - 1) / Math.max(1, text.length)
}
