import type { ComposePreviewView } from '#shared/views/compose.ts'

export interface PreviewLine {
  readonly text: string
  /** There is no signature yet. */
  readonly offerSignature: boolean
  /** There is something to show. */
  readonly expandable: boolean
  /** How far what is shown can be trusted, or ''. */
  readonly note: string
}

/** What Send adds below the typed words, in one line. */
export function previewLine({ signature, quoteHeader, providerQuotes }: ComposePreviewView): PreviewLine {
  const hasSignature = signature.trim() !== ''
  const hasQuote = quoteHeader !== null
  return {
    text: addedText(hasSignature, hasQuote),
    offerSignature: !hasSignature,
    expandable: hasSignature || hasQuote,
    note: hasQuote && providerQuotes ? 'Outlook adds the original message; preview is approximate' : '',
  }
}

function addedText(hasSignature: boolean, hasQuote: boolean): string {
  if (hasSignature && hasQuote) return 'Signature and original message are added below'
  if (hasSignature) return 'Signature is added below'
  return hasQuote ? 'Original message is added below' : 'No signature set'
}

export interface PreviewReveal {
  /** In px. */
  readonly scrollMarginBottom: number
  readonly options: ScrollIntoViewOptions
}

/** Brings what has just been expanded out from under the composer's foot, which always stays in view. */
export function previewReveal(footerHeight: number, reducedMotion: boolean): PreviewReveal {
  return {
    scrollMarginBottom: Math.max(0, Math.ceil(footerHeight)),
    options: { block: 'nearest', behavior: reducedMotion ? 'auto' : 'smooth' },
  }
}
