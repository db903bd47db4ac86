import type { MailboxQueryView } from '#shared/views/mailbox.ts'

/** How far the mirror has caught up with what the provider has for a list. */
export interface HistoryProgress {
  readonly isActive: boolean
  /** Messages that have come so far. */
  readonly added: number
  readonly isComplete: boolean
  /** The provider can't be asked now. */
  readonly isLocalOnly: boolean
}

export const NOT_BEGUN: HistoryProgress = { isActive: false, added: 0, isComplete: false, isLocalOnly: false }
export const COMPLETE: HistoryProgress = { ...NOT_BEGUN, isComplete: true }
export const LOCAL_ONLY: HistoryProgress = { ...NOT_BEGUN, isLocalOnly: true }

/** A page by date needs no more than the provider's newest mail. Another order, or a search, needs all of it. */
export function isWholeHistory({ search, sort }: MailboxQueryView): boolean {
  return Boolean(search) || (sort !== 'date_desc' && sort !== 'date_asc')
}

/** What the user should know about the list, or ''. One page by date is in order without the rest, and comes in a moment. */
export function historyLine({ isActive, added, isComplete, isLocalOnly }: HistoryProgress, isWhole: boolean): string {
  if (isLocalOnly) return 'Local cache only — provider history is currently unavailable.'
  if (!isWhole || isComplete) return ''
  if (!isActive) return 'Cached ordering shown while provider history is prepared.'
  return `Indexing provider history… ${added.toLocaleString()} messages hydrated. Ordering is not complete yet.`
}
