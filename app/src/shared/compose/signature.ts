/**
 * What the store keeps of a signature and what a recipient sees of it, for a screen that shows both while the user types.
 * Store and sender have their own rules for it, which screens can't import: the results must be the same.
 */

/** Counted as a text field counts them. */
export const SIGNATURE_MAX_CHARS = 4000

/** Stands for the user's words above the signature. */
export const PREVIEW_MESSAGE = 'Your message…'

export function cleanSignature(text: string): string {
  return capSignature(normaliseSignature(text))
}

/** Indentation stays, blank lines around the text and trailing space don't. */
export function normaliseSignature(text: string): string {
  const lines = text.split(/\r\n|\r|\n/).map((line) => line.trimEnd())
  const start = lines.findIndex((line) => line !== '')
  return start === -1 ? '' : lines.slice(start).join('\n').trimEnd()
}

export function capSignature(text: string): string {
  const kept = text.slice(0, SIGNATURE_MAX_CHARS)
  const endsInHalfAnEmoji = /[\uD800-\uDBFF]$/.test(kept)
  return (endsInHalfAnEmoji ? kept.slice(0, -1) : kept).trimEnd()
}

/** The whole mail, as paragraphs of lines. */
export function signaturePreviewBlocks(text: string): string[][] {
  const signature = signaturePreviewParagraphs(text)
  return signature.length === 0 ? [[PREVIEW_MESSAGE]] : [[PREVIEW_MESSAGE], [''], ...signature]
}

export function signaturePreviewParagraphs(text: string): string[][] {
  const clean = cleanSignature(text)
  if (clean === '') return []
  return clean.split(/\n{2,}/).map((paragraph) => paragraph.split('\n').map(tabsAsSent))
}

/** Mail has no tab stops. */
export function tabsAsSent(text: string): string {
  return text.replaceAll('\t', '    ')
}
