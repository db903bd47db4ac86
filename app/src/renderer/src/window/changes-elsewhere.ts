import { useSyncExternalStore } from 'react'

/** What was changed from outside the views: by an offer of Vesk that the user decided about, or by a command of the palette. */
export interface ChangesElsewhere {
  /** Another number after each of them, and after each that was taken back. Every view reads again then. */
  readonly count: number
  /** The threads that the last one has taken off every screen. */
  readonly hiddenThreadIds: readonly string[]
  /** What the last one has taken back. A view that offers the same drops that. */
  readonly undoneActionId: string | undefined
}

let changes: ChangesElsewhere = { count: 0, hiddenThreadIds: [], undoneActionId: undefined }
const listeners = new Set<() => void>()

export function tellViewsOfChange(hiddenThreadIds: readonly string[] = [], undoneActionId?: string): void {
  changes = { count: changes.count + 1, hiddenThreadIds, undoneActionId }
  for (const listener of listeners) listener()
}

export function useChangesElsewhere(): ChangesElsewhere {
  return useSyncExternalStore(subscribe, () => changes)
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
