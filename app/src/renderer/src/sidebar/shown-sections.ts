import type { RouteList, ViewPrefs } from '#shared/views/preferences.ts'
import type { SidebarSection } from '#shared/views/sidebar.ts'
import type { RouteCountsView } from '#shared/views/triage.ts'
import {
  overlayRoutePrefs,
  ROUTE_GROUP_ID,
  type RouteGroup,
  withRouteGroup,
  withRouteSections,
} from './routes/route-queues.ts'

/**
 * The stored sections with the routes among them, arranged as the user has them. Hidden rows are still in. Before the
 * stored ones are known there are none: the routes would jump when those come.
 */
export function shownSections(
  stored: readonly SidebarSection[] | null,
  routes: RouteCountsView | undefined,
  prefs: ViewPrefs,
  list: RouteList,
): RouteGroup {
  if (stored === null) return { layout: [], sizes: { branches: 0, vendors: 0 } }
  const arranged = overlayRoutePrefs(withRouteSections(stored, routes), {
    collapsed: [], // the two fold as one
    hidden: prefs.hiddenRouteItems,
    sortModes: prefs.routeSortModes,
    order: prefs.routeItemOrder,
  })
  return withRouteGroup(arranged, list, prefs.collapsedRouteSections.includes(ROUTE_GROUP_ID))
}
