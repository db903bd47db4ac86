/*
 * Draws the two bars that can follow from reordering: the offer to undo a move, and the hint on
 * how to move things. Both can vanish while their own button has the focus, so both use
 * useFocusReturn.
 */
import { Button } from '../../components/Button.tsx'
import { useFocusReturn } from '../../rows/use-focus-return.ts'
import type { UndoOffer } from './use-reordering.ts'
import './MoveFeedback.css'

export interface MoveUndoProps {
  readonly offer: UndoOffer
  /**
   * Disables the button and changes its label, so that a second click doesn't ask for the undo
   * again.
   */
  readonly isUndoing: boolean
  readonly onUndo: () => void
  /** Finds what was moved: it gets the focus when the button goes. */
  readonly moved: () => HTMLElement | undefined
}

/**
 * The button asks to stay focusable while disabled, because the keyboard focus is likely still on
 * it during the undo.
 */
export function MoveUndo({ offer, isUndoing, onUndo, moved }: MoveUndoProps) {
  const bar = useFocusReturn(moved)
  return (
    <div ref={bar} className="app-sidebar__move-feedback" data-review-sidebar-undo="true">
      <span className="app-sidebar__move-text" title={offer.text}>
        {offer.text}
      </span>
      <Button disabled={isUndoing} focusableWhenDisabled onClick={onUndo}>
        {isUndoing ? 'Undoing…' : 'Undo'}
      </Button>
    </div>
  )
}

export function DragHint({ onDismiss }: { readonly onDismiss: () => void }) {
  // Unlike the undo bar, the hint belongs to no row, so it names no element to return to.
  const bar = useFocusReturn()
  return (
    <div ref={bar} className="app-sidebar__drag-hint" data-review-sidebar-hint="true">
      <span className="app-sidebar__move-text">Hold and drag rows · Alt+↑/↓</span>
      <button type="button" aria-label="Dismiss sidebar drag hint" onClick={onDismiss}>
        ×
      </button>
    </div>
  )
}
