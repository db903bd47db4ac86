import { Button } from '../Button.tsx'
import { Notice } from './Notice.tsx'

export interface UndoBarProps {
  /** Stays on one line, however long. */
  readonly what: string
  readonly onUndo: () => void
  readonly busy?: boolean
}

export function UndoBar({ what, onUndo, busy = false }: UndoBarProps) {
  const undo = (
    <Button disabled={busy} focusableWhenDisabled onClick={() => onUndo()}>
      {busy ? 'Undoing…' : 'Undo'}
    </Button>
  )
  return (
    <Notice action={undo}>
      <span className="note__line">{what}</span>
    </Notice>
  )
}
