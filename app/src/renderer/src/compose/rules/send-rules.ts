/**
 * Whether Send may queue the stored draft after it has waited for all writes. A file that could not be attached meanwhile
 * would be missing in what goes out.
 */
export function queueAfterSettle(settled: {
  readonly saved: boolean
  readonly attachmentFailuresAtStart: number
  readonly attachmentFailuresNow: number
}): boolean {
  return settled.saved && settled.attachmentFailuresNow === settled.attachmentFailuresAtStart
}

/** An error that came up while Send was at work stays on screen. */
export function clearsErrorAfterQueue(errors: { readonly errorsAtStart: number; readonly errorsNow: number }): boolean {
  return errors.errorsNow === errors.errorsAtStart
}

export interface ChordEvent {
  readonly key: string
  readonly ctrlKey: boolean
  readonly metaKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
  readonly repeat: boolean
  readonly isComposing: boolean
  readonly keyCode: number
}

/** What browsers report for a key that an input method takes, some of them without `isComposing`. */
const INPUT_METHOD_KEY = 229

/** What a key pressed in the composer means for Send: "swallow" consumes it without sending, "pass" leaves it alone. */
export function sendChord(event: ChordEvent): 'send' | 'swallow' | 'pass' {
  const { key, ctrlKey, metaKey, altKey, shiftKey, repeat, isComposing, keyCode } = event
  if (isComposing || keyCode === INPUT_METHOD_KEY) return 'pass'
  if (key !== 'Enter' || !(ctrlKey || metaKey) || altKey || shiftKey) return 'pass'
  return repeat ? 'swallow' : 'send'
}

export const UNDO_GUARD_MS = 500

export interface UndoClick {
  /** The event's count of clicks, 0 from the keyboard. */
  readonly detail: number
  readonly now: number
  /** Null when another composer has queued the draft. */
  readonly queuedAt: number | null
}

/** Undo stands where Send was: the second half of a double click, or of a double press, must not take the send back. */
export function undoClickAllowed({ detail, now, queuedAt }: UndoClick): boolean {
  return detail <= 1 && (queuedAt === null || now - queuedAt >= UNDO_GUARD_MS)
}
