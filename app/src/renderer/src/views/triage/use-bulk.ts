import { useRef } from 'react'
import type { Undoable } from '#shared/bridge.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import type { IsoTime } from '#shared/views/values.ts'
import { useAction } from '../../hooks/use-action.ts'
import { useLatest } from '../../hooks/use-latest.ts'
import { leftForNewMail, type NewestShown } from '../../mail-row/thread-changes.ts'
import type { MailRowMenu } from '../../mail-row/use-mail-row-menu.tsx'
import type { Offers, UndoOffer } from './use-offers.ts'
import type { Report } from './use-report.ts'
import type { Selection } from './use-selection.ts'

export type Change = (threadId: string, newestShown: IsoTime | undefined) => Promise<Undoable>

export interface Bulk {
  readonly running: 'closed' | 'snoozed' | 'undo' | null
  /** Of the last change. */
  readonly offer: UndoOffer | null
  /** One selected thread after the other. */
  readonly run: (what: 'closed' | 'snoozed', change: Change) => Promise<void>
  readonly undo: () => Promise<void>
  /** Takes back what was done to one thread, the last that is left. False when there is none, and the user isn't still at it. */
  readonly undoLast: () => boolean
  /** Neither the bar nor a key takes back any more what was done until now. */
  readonly dismiss: () => void
  /** For what a single row does: it can be taken back in the same place. */
  readonly runOne: (what: 'done' | 'snoozed', item: TriageRow, change: Change) => Promise<void>
}

/** Whoever takes back one thing after the other, as fast as they can press, easily presses once too often. */
const IN_A_ROW_MS = 800

/**
 * A row may do something while many are being closed. So each run drops only its own threads, and its own offer. The bar of the
 * rows' menu lies over this one, and makes way when the next thing is done.
 */
export function useBulk(
  selection: Selection,
  newestShown: NewestShown,
  report: Report,
  onChanged: () => Promise<void>,
  offers: Offers,
  menu: Pick<MailRowMenu, 'closeUndo'>,
): Bulk {
  const { shown: offer, tell } = offers
  const latestOffer = useLatest(offer)
  const lastPress = useRef<ReturnType<typeof setTimeout>>(undefined)
  const { running, run: runOnce } = useAction<'closed' | 'snoozed' | 'undo'>()

  return {
    running,
    offer,
    run: (what, change) =>
      runOnce(what, async () => {
        menu.closeUndo()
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
            if (actionIds.length > 0) tell({ actionIds, what, left: undefined })
            throw error
          }
          selection.drop(threadIds)
          const left = await leftForNewMail(unchanged, newestShown)
          if (actionIds.length > 0 || left) tell({ actionIds, what, left })
          else if (latestOffer.current === offer) tell(null)
          return ''
        })
        await onChanged()
      }),
    undo: () =>
      runOnce('undo', async () => {
        await report.during(async () => {
          // Back through each state of a thread that was changed twice.
          for (const actionId of offer?.actionIds.toReversed() ?? []) await window.tolvane.undoAction(actionId)
          offers.drop(offer?.actionIds ?? [])
          return ''
        })
        await onChanged()
      }),
    undoLast() {
      const actionId = offers.lastActionId
      if (actionId === undefined && lastPress.current === undefined) return false
      clearTimeout(lastPress.current)
      lastPress.current = setTimeout(() => {
        lastPress.current = undefined
      }, IN_A_ROW_MS)
      if (actionId === undefined) return true
      menu.closeUndo(actionId)
      runOnce('undo', async () => {
        await report.during(async () => {
          await window.tolvane.undoAction(actionId)
          offers.stepBack(actionId)
          return ''
        })
        void onChanged() // not waited for: the key may be pressed again at once
      })
      return true
    },
    dismiss: offers.clear,
    async runOne(what, { threadId, lastMessageAt }, change) {
      menu.closeUndo()
      const actionId = await change(threadId, lastMessageAt)
      const left = actionId ? undefined : await leftForNewMail([threadId], () => lastMessageAt)
      tell(actionId || left ? { actionIds: actionId ? [actionId] : [], what, left } : null)
    },
  }
}
