import type { SidebarItem, SidebarSection } from '#shared/views/sidebar.ts'
import { ALL_VIEW_IDS, type ViewId } from '../window/view-ids.ts'

/** By destination: "triage", "triage:needs_reply", "mail:branch:Lyon". */
export type SidebarCounts = Readonly<Record<string, number>>

const { compare } = new Intl.Collator()

/** The view that a row opens. Undefined for one that an earlier version stored for a view of its own. */
export function destinationOf({ view }: SidebarItem): ViewId | undefined {
  return ALL_VIEW_IDS.find((id) => id === view)
}

export function countOf({ view, focus }: SidebarItem, counts: SidebarCounts): number {
  if (view === null) return 0
  return counts[focus ? `${view}:${focus}` : view] ?? 0
}

/** The rows of a section as they are drawn. While it is edited the hidden ones show too. */
export function orderItems(
  { items, sortMode }: SidebarSection,
  counts: SidebarCounts,
  isEditing: boolean,
): readonly SidebarItem[] {
  const shown = isEditing ? items : items.filter(({ hidden }) => hidden === 0)
  if (sortMode === 'alpha') return shown.toSorted((a, b) => compare(a.label, b.label))
  if (sortMode === 'volume') return shown.toSorted((a, b) => countOf(b, counts) - countOf(a, counts))
  return shown
}

/** Of a view's own row and the rows of its parts, one at most. An empty focus is none. */
export function isActiveRow(item: SidebarItem, view: ViewId, focus: string | undefined): boolean {
  return item.view === view && (item.focus || undefined) === (focus || undefined)
}
