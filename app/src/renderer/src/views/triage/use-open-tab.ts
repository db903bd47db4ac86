import { useState } from 'react'
import type { TriageTab } from './triage-tabs.ts'

export const TRIAGE_PAGE_SIZE = 150
export const MAX_TRIAGE_LIMIT = 1000

export interface OpenTab {
  /** Undefined until it is known which one the user left it on. */
  readonly tab: TriageTab | undefined
  /** Another number with each time that a tab was opened. */
  readonly opening: number
  /** How many rows are wanted. */
  readonly limit: number
  readonly open: (tab: TriageTab) => void
  readonly setLimit: (limit: number) => void
}

/**
 * A navigation that names a tab opens it, also when the user has gone to another one since. Else the remembered tab opens,
 * once. All the rest is the user's choice.
 */
export function useOpenTab(focus: TriageTab | undefined, navigation: number, remembered?: TriageTab): OpenTab {
  const [shown, setShown] = useState({
    tab: undefined as TriageTab | undefined,
    opening: 0,
    limit: TRIAGE_PAGE_SIZE,
    navigation: -1,
  })
  const open = (tab: TriageTab) =>
    setShown(({ opening }) => ({ tab, opening: opening + 1, limit: TRIAGE_PAGE_SIZE, navigation }))
  const isAskedFor = focus !== undefined && shown.navigation !== navigation
  const next = isAskedFor ? focus : shown.tab === undefined ? remembered : undefined
  if (next) open(next) // while drawing: the tab before is never seen

  return { ...shown, open, setLimit: (limit) => setShown((last) => ({ ...last, limit })) }
}
