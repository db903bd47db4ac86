import type { MailProvider } from '../views/connection.ts'
import { capSignature, cleanSignature, normaliseSignature, SIGNATURE_MAX_CHARS } from './signature.ts'

/**
 * What the card on which the user edits a signature shows. `saved` is the stored one as the background process gave it,
 * undefined until it has.
 */

/** Text that was left unsaved belongs to one mailbox, and another one starts with its own. */
export function signatureAccountKey(provider: MailProvider | undefined, email: string): string {
  return `${provider ?? 'mailbox'}:${email}`
}

/** Whether Save has anything to do. */
export function signatureChanged(text: string, saved: string | undefined): boolean {
  return saved !== undefined && cleanSignature(text) !== saved
}

/** `unsaved` is what was left in the box the last time. */
export function textOnLoad(saved: string, unsaved: string | undefined): string {
  return unsaved !== undefined && signatureChanged(unsaved, saved) ? unsaved : saved
}

/** What was typed while the save was on its way stays. */
export function textAfterSave(current: string, sent: string, stored: string): string {
  return current === sent ? stored : current
}

export const IMPORT_REVIEW = 'Review it, then Save; nothing is stored until you do.'

export interface SignatureImport {
  /** For the box. Undefined leaves it as it is. */
  readonly text?: string
  readonly note: string
}

/** What becomes of the signature that Gmail has. Only Save stores it. */
export function signatureImport(imported: string, saved: string | undefined): SignatureImport {
  const whole = normaliseSignature(imported)
  if (whole === '') return { note: 'Your Gmail signature is empty.' }
  const text = capSignature(whole)
  if (text === saved) return { text, note: 'Your Gmail signature matches the one saved.' }
  if (whole.length <= SIGNATURE_MAX_CHARS) return { text, note: `Imported from Gmail. ${IMPORT_REVIEW}` }
  const most = SIGNATURE_MAX_CHARS.toLocaleString('en-US')
  return {
    text,
    note: `Imported from Gmail and cut to ${most} characters, the most a signature can hold. ${IMPORT_REVIEW}`,
  }
}

export interface SignatureStatus {
  readonly loading: boolean
  /** What came of the last action, or ''. */
  readonly note: string
  readonly changed: boolean
}

export function signatureStatusLine({ loading, note, changed }: SignatureStatus): string {
  if (loading) return 'Loading signature…'
  return note || (changed ? 'Unsaved changes' : '')
}
