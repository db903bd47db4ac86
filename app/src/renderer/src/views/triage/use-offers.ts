import { useState } from 'react'
import type { Undoables } from '../../rows/row-menu/use-row-menu.tsx'
import { useChangesElsewhere } from '../../window/changes-elsewhere.ts'

/** What came of a change. */
export interface UndoOffer {
  /** What can still be taken back, in the order in which it was done. */
  readonly actionIds: readonly string[]
  readonly what: 'closed' | 'done' | 'snoozed' | 'changed'
  /** Why threads were left as they are. */
  readonly left: string | undefined
}

/** What rows, their menu and the bar have done in the queue. All stands in one list: to undo means the last of it, whatever did it. */
export interface Offers extends Undoables {
  /** What the bar has to say. */
  readonly shown: UndoOffer | null
  /** What was done last to one thread. */
  readonly lastActionId: string | undefined
  /** Null: the bar says no more, though what was done before can still be taken back. */
  readonly tell: (offer: UndoOffer | null) => void
  /** The last thing has been taken back. The bar then tells of the newest change of which something is left. */
  readonly stepBack: (actionId: string) => void
  readonly clear: () => void
}

export function useOffers(): Offers {
  const [offers, setOffers] = useState<readonly (UndoOffer | null)[]>([])
  const drop = (actionIds: readonly string[]) => setOffers((all) => all.map((offer) => without(offer, actionIds)))

  const elsewhere = useChangesElsewhere()
  const [heard, setHeard] = useState(elsewhere)
  if (heard !== elsewhere) {
    setHeard(elsewhere)
    if (elsewhere.undoneActionId !== undefined) drop([elsewhere.undoneActionId])
  }
  return {
    shown: offers.at(-1) ?? null,
    lastActionId: offers.findLast(isUndoable)?.actionIds.at(-1),
    tell: (offer) => setOffers((all) => [...all, offer]),
    add: (actionIds) => setOffers((all) => [...all, { actionIds, what: 'changed', left: undefined }, null]), // its menu tells it
    drop,
    stepBack: (actionId) => setOffers((all) => all.map((offer) => without(offer, [actionId])).filter(isUndoable)),
    clear: () => setOffers([]),
  }
}

function isUndoable(offer: UndoOffer | null): boolean {
  return offer !== null && offer.actionIds.length > 0
}

function without(offer: UndoOffer | null, undone: readonly string[]): UndoOffer | null {
  if (!offer?.actionIds.some((id) => undone.includes(id))) return offer
  const actionIds = offer.actionIds.filter((id) => !undone.includes(id))
  return actionIds.length > 0 ? { ...offer, actionIds } : null
}
