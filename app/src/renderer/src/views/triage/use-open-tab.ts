import { useState } from 'react'
import type { TriageTab } from './triage-tabs.ts'

export const TRIAGE_PAGE_SIZE = 150
export const MAX_TRIAGE_LIMIT = 1000

export interface OpenTab {
  /** Undefined until it is known which one the user left it on. */
  readonly tab: TriageTab | undefined
  /** Another number with each time that a tab was opened. */
  readonly opening: number
  /** The thread that it was opened for. */
  readonly threadInView: string | undefined
  /** How many rows are wanted. */
  readonly limit: number
  readonly open: (tab: TriageTab) => void
  readonly setLimit: (limit: number) => void
}

export interface AskedTab {
  readonly focus: TriageTab | undefined
  readonly threadInView: string | undefined
  readonly navigation: number
  readonly remembered: TriageTab | undefined
}

/**
 * A navigation that names a tab opens it, also when the user has gone to another one since. Else the remembered tab opens,
 * once. All the rest is the user's choice.
 */
export function useOpenTab({ focus, threadInView, navigation, remembered }: AskedTab): OpenTab {
  const [shown, setShown] = useState({
    tab: undefined as TriageTab | undefined,
    opening: 0,
    threadInView: undefined as string | undefined,
    limit: TRIAGE_PAGE_SIZE,
    navigation: -1,
  })
  const open = (tab: TriageTab, thread?: string) =>
    setShown(({ opening }) => ({
      tab,
      opening: opening + 1,
      threadInView: thread,
      limit: thread === undefined ? TRIAGE_PAGE_SIZE : MAX_TRIAGE_LIMIT, // it may stand far down
      navigation,
    }))
  const isAskedFor = focus !== undefined && shown.navigation !== navigation
  // While drawing: the tab before is never seen.
  if (isAskedFor) open(focus, threadInView)
  else if (shown.tab === undefined && remembered) open(remembered)

  return { ...shown, open: (tab) => open(tab), setLimit: (limit) => setShown((last) => ({ ...last, limit })) }
}
