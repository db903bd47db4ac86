import { useState } from 'react'
import type { BoardCardView } from '#shared/views/board.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'
import type { TaskUndoBarProps } from '../../tasks/TaskUndoBar.tsx'
import { useTaskUndo } from '../../tasks/use-task-undo.ts'

export interface Closing {
  /** Ends when the board has been read again. Many cards may be closed at a time. */
  readonly close: (card: BoardCardView) => Promise<void>
  /** For the last one. */
  readonly undoBar: TaskUndoBarProps
  /** The card as it was when the store would not close it, since it has newer mail or was closed already. */
  readonly refused: BoardCardView | null
}

export function useClosing(onChanged: () => Promise<void>, onFailure: (sentence: string) => void): Closing {
  const { offered, isRunning, offer, undo } = useTaskUndo()
  const [refused, setRefused] = useState<BoardCardView | null>(null)
  return {
    async close(card) {
      onFailure('')
      try {
        const actionId = await window.tolvane.completeThread(card.threadId, card.lastMessageAt ?? undefined)
        if (actionId !== null) offer({ actionId, what: `Closed “${card.title}”.` })
        setRefused(actionId === null ? card : null)
      } catch (error) {
        return onFailure(ipcErrorMessage(error))
      }
      await onChanged()
    },
    undoBar: {
      offered,
      isRunning,
      async onUndo() {
        onFailure('')
        const outcome = await undo()
        if (outcome?.error) onFailure(outcome.error)
        if (outcome?.changed) await onChanged()
      },
    },
    refused,
  }
}
