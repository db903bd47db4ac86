import type { MemoryCounts, MemoryItem } from '#shared/views/memory.ts'
import { withOldRecords } from '../../rows/with-old-records.ts'
import { countOf, type MemoryTab } from './memory-tabs.ts'

export const MEMORY_PAGE = 200
export const MAX_MEMORY_LIMIT = 1000

/** What waits for the user comes first. */
export interface MemoryPage {
  readonly items: readonly MemoryItem[]
  readonly counts: MemoryCounts
}

/** Of its row: a statement that has been confirmed stands in another place, and whoever confirmed it stays in this one. */
export function rowId({ id, confirmed }: MemoryItem): string {
  return confirmed ? id : `${id} waiting`
}

/**
 * What is shown stays and keeps its place, whatever the agents learn or the user corrects meanwhile: nothing may leap from
 * under the pointer.
 */
export async function readMemory(tab: MemoryTab, limit: number, shown?: MemoryPage): Promise<MemoryPage> {
  const counts = await window.tolvane.memoryCounts()
  const added = shown ? countOf(tab, counts) - countOf(tab, shown.counts) : 0
  const wanted = Math.max(limit, (shown?.items.length ?? 0) + added)
  const items = await window.tolvane.memoryList(tab, undefined, Math.min(wanted, MAX_MEMORY_LIMIT))
  const before = shown?.items ?? []
  return { counts, items: withOldRecords(inShownOrder(items, before), before, rowId) }
}

/** What was shown already keeps its order among what is new. */
function inShownOrder(items: readonly MemoryItem[], shown: readonly MemoryItem[]): readonly MemoryItem[] {
  const current = new Map(items.map((item) => [rowId(item), item]))
  const known = shown.flatMap((before) => current.get(rowId(before)) ?? [])
  const isKnown = new Set(known)
  const inOrder = known.values()
  return items.map((item) => (isKnown.has(item) ? (inOrder.next().value ?? item) : item))
}

/** With a statement that the user agrees with, perhaps in other words. */
export function withConfirmed(page: MemoryPage, { id }: MemoryItem, statement?: string): MemoryPage {
  const before = page.items.find((item) => item.id === id)
  if (!before) return page
  const after = { ...before, confirmed: true, statement: statement ?? before.statement }
  if (before.confirmed) return { ...page, items: page.items.map((item) => (item === before ? after : item)) }
  const others = page.items.filter((item) => item !== before)
  const place = others.findIndex(({ confirmed }) => confirmed)
  return { ...page, items: others.toSpliced(place < 0 ? others.length : place, 0, after) }
}

export function withoutDropped({ items, counts }: MemoryPage, { id, category }: MemoryItem): MemoryPage {
  const byCategory = { ...counts.byCategory, [category]: counts.byCategory[category] - 1 }
  return { items: items.filter((item) => item.id !== id), counts: { ...counts, total: counts.total - 1, byCategory } }
}
