import { useRef, useState } from 'react'
import type { Undoable } from '#shared/bridge.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import type { IsoTime } from '#shared/views/values.ts'
import { useAction } from '../../hooks/use-action.ts'
import { leftForNewMail, type NewestShown } from '../../mail-row/thread-changes.ts'
import type { Report } from './use-report.ts'
import type { Selection } from './use-selection.ts'

/** What came of a change. */
export interface UndoOffer {
  /** What can still be taken back, in the order in which it was done. */
  readonly actionIds: readonly string[]
  readonly what: 'closed' | 'done' | 'snoozed' | 'changed'
  /** Why threads were left as they are. */
  readonly left: string | undefined
}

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

/** The newest last. Null: the bar had nothing more to say, though what was done before can still be taken back. */
type Offers = readonly (UndoOffer | null)[]

/** Whoever takes back one thing after the other, as fast as they can press, easily presses once too often. */
const IN_A_ROW_MS = 800

/**
 * A row may do something while many are being closed. So each run drops only its own threads, and its own offer. What the
 * menu of a row has done is taken over from its bar, which lies over this one, when the next thing is done.
 */
export function useBulk(
  selection: Selection,
  newestShown: NewestShown,
  report: Report,
  onChanged: () => Promise<void>,
  takeFromMenu: () => readonly string[],
): Bulk {
  const [offers, setOffers] = useState<Offers>([])
  const offer = offers.at(-1) ?? null
  const lastPress = useRef<ReturnType<typeof setTimeout>>(undefined)
  const { running, run: runOnce } = useAction<'closed' | 'snoozed' | 'undo'>()

  const tell = (next: UndoOffer | null) => setOffers((all) => [...all, next])
  const doneByMenu = (): UndoOffer[] => {
    const actionIds = takeFromMenu()
    return actionIds.length > 0 ? [{ actionIds, what: 'changed', left: undefined }] : []
  }

  return {
    running,
    offer,
    run: (what, change) =>
      runOnce(what, async () => {
        for (const before of doneByMenu()) tell(before)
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
          else setOffers((all) => ((all.at(-1) ?? null) === offer ? [...all, null] : all))
          return ''
        })
        await onChanged()
      }),
    undo: () =>
      runOnce('undo', async () => {
        await report.during(async () => {
          // Back through each state of a thread that was changed twice.
          for (const actionId of offer?.actionIds.toReversed() ?? []) await window.tolvane.undoAction(actionId)
          setOffers((all) => all.map((each) => (each === offer ? null : each)))
          return ''
        })
        await onChanged()
      }),
    undoLast() {
      const known = [...offers, ...doneByMenu()]
      const actionId = known.findLast((each) => each && each.actionIds.length > 0)?.actionIds.at(-1)
      if (actionId === undefined && lastPress.current === undefined) return false
      clearTimeout(lastPress.current)
      lastPress.current = setTimeout(() => {
        lastPress.current = undefined
      }, IN_A_ROW_MS)
      if (actionId === undefined) return true
      setOffers(known)
      runOnce('undo', async () => {
        await report.during(async () => {
          await window.tolvane.undoAction(actionId)
          setOffers((all) => leftWithout(all, actionId))
          return ''
        })
        void onChanged() // not waited for: the key may be pressed again at once
      })
      return true
    },
    dismiss() {
      takeFromMenu()
      setOffers([])
    },
    async runOne(what, { threadId, lastMessageAt }, change) {
      for (const before of doneByMenu()) tell(before)
      const actionId = await change(threadId, lastMessageAt)
      const left = actionId ? undefined : await leftForNewMail([threadId], () => lastMessageAt)
      tell(actionId || left ? { actionIds: actionId ? [actionId] : [], what, left } : null)
    },
  }
}

/** The bar then tells of the newest change of which something is left. */
function leftWithout(offers: Offers, undone: string): Offers {
  return offers
    .map((each) => each && { ...each, actionIds: each.actionIds.filter((id) => id !== undone) })
    .filter((each) => each && each.actionIds.length > 0)
}
