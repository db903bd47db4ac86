import type { CalendarEntryKind } from './calendar.ts'
import type { SidebarSortMode } from './sidebar.ts'

/** How the user has set up the views. */
export interface ViewPrefs {
  readonly mailTab: 'all' | 'tracked' | 'untracked'
  readonly mailGrouping: 'list' | 'sender'
  /** "branch:" or "vendor:" and a name; empty for no filter. */
  readonly mailRoute: string
  readonly mailRailHidden: boolean
  readonly boardRoute: string
  readonly calendarMode: 'month' | 'week'
  readonly calendarKinds: readonly CalendarEntryKind[]
  readonly calendarIncludeCompleted: boolean
  readonly triageTab: 'all' | 'needs_decision' | 'needs_reply' | 'waiting' | 'fyi'
  readonly triageCollapsed: readonly ('no-deadline' | 'handled')[]
  readonly collapsedRouteSections: readonly 'routes'[]
  /** "route:branch:" or "route:vendor:" and a name. */
  readonly hiddenRouteItems: readonly string[]
  readonly routeSortModes: { readonly [List in RouteList]?: SidebarSortMode }
  readonly routeItemOrder: { readonly [List in RouteList]?: readonly string[] }
  readonly routeTab: RouteList
}

export type RouteList = 'branches' | 'vendors'

/** Who the agents work for. */
export interface Profile {
  readonly role: string
  readonly company: string
  readonly descriptor: string
  readonly jurisdiction: string
}
