import { useState } from 'react'
import type { Undoable } from '#shared/bridge.ts'
import { useAction } from '../../hooks/use-action.ts'
import type { Report } from './use-report.ts'
import type { Selection } from './use-selection.ts'

/** What can still be taken back, in the order in which it was done. */
export interface UndoOffer {
  readonly actionIds: readonly string[]
  readonly what: 'closed' | 'done' | 'snoozed'
}

export type Change = (threadId: string) => Promise<Undoable>

export interface Bulk {
  readonly running: 'closed' | 'snoozed' | 'undo' | null
  readonly offer: UndoOffer | null
  /** One selected thread after the other. */
  readonly run: (what: 'closed' | 'snoozed', change: Change) => Promise<void>
  readonly undo: () => Promise<void>
  readonly dismiss: () => void
  /** For what a single row does: it can be taken back in the same place. */
  readonly offerUndo: (what: 'done' | 'snoozed', actionId: Undoable) => void
}

/** A row may do something while many are being closed. So each run drops only its own threads, and its own offer. */
export function useBulk(selection: Selection, report: Report, onChanged: () => Promise<void>): Bulk {
  const [offer, setOffer] = useState<UndoOffer | null>(null)
  const { running, run: runOnce } = useAction<'closed' | 'snoozed' | 'undo'>()

  const settle = (before: UndoOffer | null, next: UndoOffer | null) =>
    setOffer((current) => next ?? (current === before ? null : current))

  return {
    running,
    offer,
    run: (what, change) =>
      runOnce(what, async () => {
        const threadIds = [...selection.ids]
        const actionIds: string[] = []
        await report.during(async () => {
          try {
            for (const threadId of threadIds) {
              const actionId = await change(threadId)
              if (actionId) actionIds.push(actionId)
            }
          } catch (error) {
            if (actionIds.length > 0) setOffer({ actionIds, what })
            throw error
          }
          selection.drop(threadIds)
          settle(offer, actionIds.length > 0 ? { actionIds, what } : null)
          return ''
        })
        await onChanged()
      }),
    undo: () =>
      runOnce('undo', async () => {
        await report.during(async () => {
          // Back through each state of a thread that was changed twice.
          for (const actionId of offer?.actionIds.toReversed() ?? []) await window.tolvane.undoAction(actionId)
          settle(offer, null)
          return ''
        })
        await onChanged()
      }),
    dismiss: () => setOffer(null),
    offerUndo: (what, actionId) => setOffer(actionId ? { actionIds: [actionId], what } : null),
  }
}
