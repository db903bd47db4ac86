import type { RouteList } from '#shared/views/preferences.ts'
import type { SidebarItem, SidebarSection, SidebarSortMode } from '#shared/views/sidebar.ts'
import type { RouteCountsView } from '#shared/views/triage.ts'

/**
 * The Sorter's labels as rows of the sidebar. The two lists are made anew from the counts whenever they are shown; only
 * how the user has arranged them is stored.
 */
export const ROUTE_SECTION_IDS = ['branches', 'vendors'] as const satisfies readonly RouteList[]

/** Under this name the user folds the section that shows one of the two lists. */
export const ROUTE_GROUP_ID = 'routes'

export interface RouteSectionPrefs {
  readonly collapsed: readonly RouteList[]
  readonly hidden: readonly string[]
  readonly sortModes: { readonly [List in RouteList]?: SidebarSortMode }
  readonly order: { readonly [List in RouteList]?: readonly string[] }
}

export function isRouteSection(sectionId: string): sectionId is RouteList {
  return ROUTE_SECTION_IDS.some((id) => id === sectionId)
}

/** A list without any label is left out. */
export function routeSidebarSections({ branches, vendors }: RouteCountsView): SidebarSection[] {
  const sections = [
    routeSection('branches', 'Branches', branches, (name) => ({ focus: `branch:${name}`, dot: 'ok' })),
    routeSection('vendors', 'Vendors', vendors, (name) => ({ focus: `vendor:${name}`, dot: 'muted' })),
  ]
  return sections.filter(({ items }) => items.length > 0)
}

/** Puts the lists behind the Triage queues. A layout without these gets them too. */
export function withRouteSections(
  layout: readonly SidebarSection[],
  routes: RouteCountsView | undefined,
): readonly SidebarSection[] {
  const lists = routes ? routeSidebarSections(routes) : []
  if (lists.length === 0) return layout
  const stored = layout.filter(({ id }) => !isRouteSection(id))
  const behindQueues = stored.findIndex(({ id }) => id === 'awaiting') + 1
  const beforeSystem = stored.findIndex(({ id }) => id === 'system') // only older stores still have it
  const at = behindQueues || (beforeSystem === -1 ? stored.length : beforeSystem)
  return stored.toSpliced(at, 0, ...lists)
}

export function overlayRoutePrefs(layout: readonly SidebarSection[], prefs: RouteSectionPrefs): SidebarSection[] {
  const hidden = new Set(prefs.hidden)
  return layout.map((section) => {
    const { id } = section
    if (!isRouteSection(id)) return section
    const items = applyManualOrder(section.items, prefs.order[id] ?? [])
    return {
      ...section,
      collapsed: prefs.collapsed.includes(id) ? 1 : 0,
      sortMode: prefs.sortModes[id] ?? 'manual',
      items: items.map((item) => (hidden.has(item.id) ? { ...item, hidden: 1 } : item)),
    }
  })
}

export interface RouteGroup {
  readonly layout: readonly SidebarSection[]
  /** The rows of each list that are not hidden. */
  readonly sizes: Readonly<Record<RouteList, number>>
}

/** Shows one of the two lists in the place of both. It keeps its own id, so what the user sets there is set for it. */
export function withRouteGroup(layout: readonly SidebarSection[], list: RouteList, isFolded: boolean): RouteGroup {
  const lists = layout.filter(({ id }) => isRouteSection(id))
  const size = (id: RouteList) => lists.find((section) => section.id === id)?.items.filter(isShown).length ?? 0
  const sizes = { branches: size('branches'), vendors: size('vendors') }
  const shown = lists.find(({ id }) => id === list) ?? lists[0]
  if (!shown) return { layout, sizes }
  const group: SidebarSection = { ...shown, title: 'Routes', collapsed: isFolded ? 1 : 0 }
  const grouped = layout.flatMap((section) => {
    if (section === lists[0]) return group
    return isRouteSection(section.id) ? [] : section
  })
  return { layout: grouped, sizes }
}

/** The list that has the row for what the mail view is narrowed to. */
export function routeTabForFocus(view: string, focus: string | undefined): RouteList | undefined {
  if (view !== 'mail') return undefined
  if (focus?.startsWith('vendor:')) return 'vendors'
  if (focus?.startsWith('branch:')) return 'branches'
  return undefined
}

export function routeItemPrefix(sectionId: string): string {
  return sectionId === 'vendors' ? 'route:vendor:' : 'route:branch:'
}

/** To the top without `beforeId`. A row that is not in the list stays out of it. */
export function moveRouteItem(ids: readonly string[], itemId: string, beforeId: string | undefined): readonly string[] {
  if (!ids.includes(itemId)) return ids
  const others = ids.filter((id) => id !== itemId)
  const before = beforeId === undefined ? 0 : others.indexOf(beforeId)
  return others.toSpliced(before === -1 ? others.length : before, 0, itemId)
}

export function filterRouteItems(items: readonly SidebarItem[], query: string): readonly SidebarItem[] {
  const wanted = query.trim().toLowerCase()
  return wanted === '' ? items : items.filter(({ label }) => label.toLowerCase().includes(wanted))
}

function routeSection(
  id: RouteList,
  title: string,
  labels: RouteCountsView['branches'],
  look: (name: string) => Pick<SidebarItem, 'focus' | 'dot'>,
): SidebarSection {
  const items = labels.map(({ name }, position): SidebarItem => {
    const itemId = `${routeItemPrefix(id)}${name}`
    return { id: itemId, sectionId: id, label: name, position, view: 'mail', meta: null, hidden: 0, ...look(name) }
  })
  return { id, title, position: 0, collapsed: 0, small: 1, sortMode: 'manual', items }
}

/** A label that the Sorter learned after the order was saved goes to the end. */
function applyManualOrder(items: readonly SidebarItem[], order: readonly string[]): readonly SidebarItem[] {
  if (order.length === 0) return items
  const rest = new Map(items.map((item) => [item.id, item]))
  const ordered = order.flatMap((id) => {
    const item = rest.get(id)
    rest.delete(id)
    return item ?? []
  })
  return [...ordered, ...rest.values()]
}

function isShown({ hidden }: SidebarItem): boolean {
  return hidden === 0
}
