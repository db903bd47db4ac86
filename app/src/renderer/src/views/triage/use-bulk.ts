import { useState } from 'react'
import type { Undoable } from '#shared/bridge.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import type { IsoTime } from '#shared/views/values.ts'
import { useAction } from '../../hooks/use-action.ts'
import { leftForNewMail, type NewestShown } from '../../mail-row/thread-changes.ts'
import type { Report } from './use-report.ts'
import type { Selection } from './use-selection.ts'

/** What came of the last change. */
export interface UndoOffer {
  /** What can still be taken back, in the order in which it was done. */
  readonly actionIds: readonly string[]
  readonly what: 'closed' | 'done' | 'snoozed'
  /** Why threads were left as they are. */
  readonly left: string | undefined
}

export type Change = (threadId: string, newestShown: IsoTime | undefined) => Promise<Undoable>

export interface Bulk {
  readonly running: 'closed' | 'snoozed' | 'undo' | null
  readonly offer: UndoOffer | null
  /** One selected thread after the other. */
  readonly run: (what: 'closed' | 'snoozed', change: Change) => Promise<void>
  readonly undo: () => Promise<void>
  readonly dismiss: () => void
  /** For what a single row does: it can be taken back in the same place. */
  readonly runOne: (what: 'done' | 'snoozed', item: TriageRow, change: Change) => Promise<void>
}

/** A row may do something while many are being closed. So each run drops only its own threads, and its own offer. */
export function useBulk(
  selection: Selection,
  newestShown: NewestShown,
  report: Report,
  onChanged: () => Promise<void>,
): Bulk {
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
        const unchanged: string[] = []
        await report.during(async () => {
          try {
            for (const threadId of threadIds) {
              const actionId = await change(threadId, newestShown(threadId))
              if (actionId) actionIds.push(actionId)
              else unchanged.push(threadId)
            }
          } catch (error) {
            if (actionIds.length > 0) setOffer({ actionIds, what, left: undefined })
            throw error
          }
          selection.drop(threadIds)
          const left = await leftForNewMail(unchanged, newestShown)
          settle(offer, actionIds.length > 0 || left ? { actionIds, what, left } : null)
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
    async runOne(what, { threadId, lastMessageAt }, change) {
      const actionId = await change(threadId, lastMessageAt)
      const left = actionId ? undefined : await leftForNewMail([threadId], () => lastMessageAt)
      setOffer(actionId || left ? { actionIds: actionId ? [actionId] : [], what, left } : null)
    },
  }
}
