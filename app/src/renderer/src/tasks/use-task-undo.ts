import { useState } from 'react'
import { startTaskUndo, type TaskUndoFlight, type TaskUndoResolution, type TaskUndoState } from './task-undo.ts'

export interface TaskUndo {
  /** The last change of a screen, for its `UndoBar`. Null: there is none to take back. */
  readonly offered: TaskUndoState | null
  readonly isRunning: boolean
  readonly offer: (change: TaskUndoState) => void
  /** Takes it back, and says what came of that. Null: it is being taken back already. */
  readonly undo: () => Promise<TaskUndoResolution | null>
}

export function useTaskUndo(): TaskUndo {
  const [offered, offer] = useState<TaskUndoState | null>(null)
  const [isRunning, setIsRunning] = useState(false)
  const [flight] = useState<TaskUndoFlight>({ current: null })
  return {
    offered,
    isRunning,
    offer,
    async undo() {
      const attempt = offered && startTaskUndo(offered, flight, window.tolvane.undoAction)
      if (!attempt?.started) return null
      setIsRunning(true)
      const resolution = await attempt.resolution
      setIsRunning(false)
      offer((current) => (current === offered ? resolution.undo : current)) // there may be a later change by now
      return resolution
    },
  }
}
