/*
 * Defines the tabs of the Memory screen, with the count and the empty text of each. The category
 * labels are the one source for both the tabs and the words shown when a category is empty.
 */
import type { MemoryCategory, MemoryCounts } from '#shared/views/memory.ts'

export type MemoryTab = 'all' | MemoryCategory

/**
 * The order here is the order of the tabs after All. The Record type demands a label for any
 * category that is added.
 */
export const TAB_LABEL: Readonly<Record<MemoryCategory, string>> = {
  preference: 'Preferences',
  person: 'People',
  vendor: 'Vendors',
  precedent: 'Precedents',
}

export const MEMORY_TABS: readonly { readonly id: MemoryTab; readonly label: string }[] = [
  { id: 'all', label: 'All' },
  ...Object.entries(TAB_LABEL).map(([id, label]) => ({ id: id as MemoryCategory, label })),
]

/** How many statements the tab has, 0 while that is not known. */
export function countOf(tab: MemoryTab, counts: MemoryCounts | undefined): number {
  // Missing counts fall through to 0 on both branches.
  return (tab === 'all' ? counts?.total : counts?.byCategory[tab]) ?? 0
}

/** What stands in the place of an empty tab. */
export function emptyWords(tab: MemoryTab, counts: MemoryCounts): { title: string; detail: string } {
  // An empty category points to the other tabs only if the total says that they hold something.
  return {
    title: tab === 'all' ? 'The agents have not learned anything yet' : `No ${TAB_LABEL[tab].toLowerCase()} yet`,
    detail:
      tab !== 'all' && counts.total > 0
        ? 'Nothing is filed in this category. The other tabs hold the memory already learned.'
        : 'Memory fills from two places: what you confirm here, and the history backfill that reads three years of your sent mail. Until then the Reviewer works from your rules alone.',
  }
}
