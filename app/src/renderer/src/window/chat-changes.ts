import { useSyncExternalStore } from 'react'

/** What came of the user's decisions about what Vesk offers, in whatever chat of the window. */
export interface ChatChanges {
  /** Another number after each decision, and after each that was taken back. Every view reads again then. */
  readonly count: number
  /** The threads that the last one has taken off every screen. */
  readonly hiddenThreadIds: readonly string[]
}

let changes: ChatChanges = { count: 0, hiddenThreadIds: [] }
const listeners = new Set<() => void>()

export function tellChatChange(hiddenThreadIds: readonly string[]): void {
  changes = { count: changes.count + 1, hiddenThreadIds }
  for (const listener of listeners) listener()
}

export function useChatChanges(): ChatChanges {
  return useSyncExternalStore(subscribe, () => changes)
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
