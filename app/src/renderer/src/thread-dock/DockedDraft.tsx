/*
 * Shows one draft either as a single row to press or as a whole Composer. Which of the two is the
 * dock's decision, not kept here: pressing the row calls `dock.unfold`, closing the Composer calls
 * `dock.fold`, and the new `folded` comes back as a prop.
 */
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { composeAutoFocus } from '../compose/auto-focus.ts'
import { Composer } from '../compose/Composer.tsx'
import type { DockEntry } from './dock-view.ts'
import { draftHeaderLabel } from './dock-words.ts'
import type { Dock } from './use-dock.ts'

export interface DockedDraftProps extends DockEntry<ComposeDraftView> {
  readonly dock: Dock
  /** The thread has gone on since an agent wrote the draft. */
  readonly onOvertaken: () => void
}

/** One draft in the open dock. */
export function DockedDraft({ draft, folded, autoFocus, dock, onOvertaken }: DockedDraftProps) {
  const { id, mode, subject } = draft
  if (folded) {
    return (
      <button
        type="button"
        className="thread-dock__row"
        data-draft-id={id}
        aria-expanded={false}
        onClick={() => dock.unfold(id)}
      >
        <strong>{draftHeaderLabel(draft)}</strong>
        <span dir="auto">{subject || '(no subject)'}</span>
      </button>
    )
  }
  // Only the draft that the dock's view names as `focusId` gets the focus key. With several
  // Composers open, a new key therefore reaches one of them and leaves the rest alone.
  return (
    <Composer
      draftId={id}
      autoFocus={autoFocus ? composeAutoFocus(mode) : undefined}
      focusKey={id === dock.view.focusId ? dock.focusKey : undefined}
      onChanged={dock.changed}
      onClose={() => dock.fold(id)}
      onSent={(line) => dock.sent(id, line)}
      onOvertaken={onOvertaken}
    />
  )
}
