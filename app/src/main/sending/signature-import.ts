import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import { htmlToText } from '@tolvane/core/text/html-text.ts'
import { GmailError } from '@tolvane/gmail/gmail-error.ts'

export interface SignatureImportSteps {
  /** Of the primary address, as Gmail keeps it. Empty when there is none. */
  readonly signatureHtml: () => Promise<string>
}

/** Gmail's signature as text for the user to look over. Nothing is stored. */
export async function importGmailSignatureText({ signatureHtml }: SignatureImportSteps): Promise<{ text: string }> {
  const html = await signatureHtml().catch((cause: unknown) => {
    throw new Error(explainSignatureImportError(cause), { cause })
  })
  // As pictures that come with a mail: they only adorn it and have no words, unless they are links.
  return { text: htmlToText(html.replace(/<img\b/gi, '<img src="cid:picture"')) }
}

export function explainSignatureImportError(error: unknown): string {
  if (error instanceof NotSignedInError) return error.message
  if (error instanceof GmailError) {
    if (error.isApiDisabled) {
      return 'The Gmail API is not enabled on this Google Cloud project. Enable it under APIs & Services → Library → Gmail API.'
    }
    if (error.isTransient) return 'Gmail is busy right now. Try the import again in a minute.'
    if (error.isInsufficientScope) {
      return 'Gmail did not allow reading your signature. Reconnect Gmail in Connections, then import again.'
    }
  }
  return 'Could not read your Gmail signature. Try again, or reconnect Gmail in Connections.'
}
