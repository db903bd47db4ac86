import { createContext, use } from 'react'
import { Button } from '../../components/Button.tsx'

/** The entry that is being taken back, one at a time. With it only the buttons are drawn anew, and not a thousand rows. */
export const Undoing = createContext<string | null>(null)

export function UndoButton({ id, onUndo }: { readonly id: string; readonly onUndo: () => void }) {
  const undoing = use(Undoing)
  return (
    <Button disabled={undoing !== null} focusableWhenDisabled onClick={onUndo}>
      {undoing === id ? 'Undoing…' : 'Undo'}
    </Button>
  )
}
