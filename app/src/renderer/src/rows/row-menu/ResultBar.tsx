import { Button } from '../../components/Button.tsx'
import { BulkBar, BulkSentence } from '../BulkBar.tsx'
import type { RowRunOutcome } from './run-row-actions.ts'

/** A way on from what has happened. */
export interface OutcomeAction {
  readonly label: string
  readonly run: () => void
}

export interface RowMenuResult extends Pick<RowRunOutcome, 'state' | 'text' | 'undo'> {
  readonly action?: OutcomeAction
}

export interface ResultBarProps {
  readonly result: RowMenuResult
  readonly busy: boolean
  readonly onUndo: () => void
  readonly onDismiss: () => void
}

/** Stays until the user has dealt with it. */
export function ResultBar({ result, busy, onUndo, onDismiss }: ResultBarProps) {
  const { state, text, undo, action } = result
  const isError = state === 'error'
  const goOn = () => {
    onDismiss()
    action?.run()
  }
  return (
    <BulkBar tone={isError ? 'danger' : 'neutral'} label={isError ? 'Action failed' : 'Action result'}>
      <BulkSentence isError={isError}>{text}</BulkSentence>
      {action && (
        <Button tone="primary" disabled={busy} onClick={goOn}>
          {action.label}
        </Button>
      )}
      {undo.length > 0 && (
        <Button disabled={busy} focusableWhenDisabled onClick={onUndo}>
          Undo
        </Button>
      )}
      <Button disabled={busy} onClick={onDismiss}>
        Dismiss
      </Button>
    </BulkBar>
  )
}
