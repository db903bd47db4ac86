import { useEffect, useState } from 'react'
import type { CommandContext } from './commands.ts'

const LOOKED_THROUGH = 25

/** The newest action that can be taken back. */
export function useUndoable(): CommandContext['undoable'] {
  const [undoable, setUndoable] = useState<CommandContext['undoable']>()
  useEffect(() => {
    window.tolvane.activity(LOOKED_THROUGH).then(
      (actions) => setUndoable(actions.find(({ reversible, undoneAt }) => reversible && !undoneAt)),
      () => {}, // then there is no row for it
    )
  }, [])
  return undoable
}
