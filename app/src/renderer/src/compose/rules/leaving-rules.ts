import { isUntouchedNewDraft, type UntouchedDraftFields } from '#shared/compose/untouched-draft.ts'
import type { ComposeModeView } from '#shared/views/compose.ts'
import type { EditorState } from '../draft/editor-state.ts'

/**
 * The first Minimize over a failed save only says so. A second one, with that still on screen, may leave without saving:
 * an error that never ends must not hold the composer open.
 */
export function minimizeStep({
  saved,
  refusalShowing,
}: {
  readonly saved: boolean
  readonly refusalShowing: boolean
}): 'close' | 'refuse' | 'confirm-close' {
  if (saved) return 'close'
  return refusalShowing ? 'confirm-close' : 'refuse'
}

/** Recipients and subject of an answer were filled in for the user, so they alone are not worth a question. */
export function discardNeedsConfirm(mode: ComposeModeView, attachmentCount: number, editor: EditorState): boolean {
  const { to, cc, bcc, subject, bodyText } = editor
  const isWritten = (text: string) => text.trim() !== ''
  return isWritten(bodyText) || attachmentCount > 0 || (mode === 'new' && [to, cc, bcc, subject].some(isWritten))
}

/** Nothing was ever written: the draft need not stay in the list. */
export function discardsOnMinimize(stored: UntouchedDraftFields, editor: EditorState): boolean {
  return isUntouchedNewDraft(stored) && Object.values(editor).every((text) => text === '')
}
