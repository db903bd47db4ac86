import type { MailboxHydrationView } from '#shared/views/mailbox.ts'

/** How far the mirror has caught up with what the provider has for a list. */
export interface HistoryProgress {
  readonly isActive: boolean
  /** Messages that have come so far. */
  readonly added: number
  readonly isComplete: boolean
  /** The provider is known to have more mail than is here, or can't be asked. */
  readonly hasMore: boolean
  /** The provider can't be asked now. */
  readonly isLocalOnly: boolean
}

export const NOT_BEGUN: HistoryProgress = {
  isActive: false,
  added: 0,
  isComplete: false,
  hasMore: false,
  isLocalOnly: false,
}
export const COMPLETE: HistoryProgress = { ...NOT_BEGUN, isComplete: true }
export const LOCAL_ONLY: HistoryProgress = { ...NOT_BEGUN, hasMore: true, isLocalOnly: true }

export function progressAfter(page: MailboxHydrationView, added: number, isActive: boolean): HistoryProgress {
  const { complete, localCacheOnly } = page
  return { isActive, added, isComplete: complete, hasMore: !complete, isLocalOnly: localCacheOnly }
}

/** What the user should know about the list, or ''. `isWhole`: all of it must be here before it is in its order. */
export function historyLine({ isActive, added, isComplete, isLocalOnly }: HistoryProgress, isWhole: boolean): string {
  if (isLocalOnly) return 'Local cache only — provider history is currently unavailable.'
  if (isComplete) return ''
  const count = added.toLocaleString()
  if (!isWhole) return isActive ? `Fetching more of this list… ${count} so far.` : ''
  if (!isActive) return 'Cached ordering shown while provider history is prepared.'
  return `Indexing provider history… ${count} messages hydrated. Ordering is not complete yet.`
}
