import { isRecord } from '../../stored-json.ts'
import { among, type FieldReader, type FieldReaders, flag, listOf, oneOf, readFields } from './setting-fields.ts'
import type { SidebarSortMode } from './sidebar-layout.ts'

/** How the user has set up the views. The screens have a copy of this type, which is checked against it. */
export interface ViewPrefs {
  readonly mailTab: 'all' | 'tracked' | 'untracked'
  readonly mailGrouping: 'list' | 'sender'
  /** "branch:" or "vendor:" and a name; empty for no filter. */
  readonly mailRoute: string
  readonly mailRailHidden: boolean
  readonly boardRoute: string
  readonly calendarMode: 'month' | 'week'
  readonly calendarKinds: readonly CalendarKind[]
  readonly calendarIncludeCompleted: boolean
  readonly triageTab: 'all' | 'needs_decision' | 'needs_reply' | 'waiting' | 'fyi'
  readonly triageCollapsed: readonly ('no-deadline' | 'handled')[]
  readonly collapsedRouteSections: readonly 'routes'[]
  /** "route:branch:" or "route:vendor:" and a name. */
  readonly hiddenRouteItems: readonly string[]
  readonly routeSortModes: ByRouteList<SidebarSortMode>
  readonly routeItemOrder: ByRouteList<readonly string[]>
  readonly routeTab: RouteList
}

type CalendarKind = 'task' | 'follow_up' | 'mail_deadline' | 'snooze'
type RouteList = 'branches' | 'vendors'
type ByRouteList<Value> = { readonly [List in RouteList]?: Value }

const CALENDAR_KINDS: readonly CalendarKind[] = ['task', 'follow_up', 'mail_deadline', 'snooze']
const ROUTE_LISTS: readonly RouteList[] = ['branches', 'vendors']
const ROUTE_SORT_MODES: readonly SidebarSortMode[] = ['manual', 'alpha', 'volume']
const ROUTE_ITEM_ID = /^route:(branch|vendor):./

export const VIEW_PREFS_FIELDS: FieldReaders<ViewPrefs> = {
  mailTab: oneOf(['all', 'tracked', 'untracked'], 'all'),
  mailGrouping: oneOf(['list', 'sender'], 'list'),
  mailRoute: text,
  mailRailHidden: flag(false),
  boardRoute: text,
  calendarMode: oneOf(['month', 'week'], 'month'),
  calendarKinds: (stored) => [...new Set(listOf(among(CALENDAR_KINDS), CALENDAR_KINDS)(stored))],
  calendarIncludeCompleted: flag(false),
  triageTab: oneOf(['all', 'needs_decision', 'needs_reply', 'waiting', 'fyi'], 'all'),
  triageCollapsed: listOf(among(['no-deadline', 'handled'])),
  collapsedRouteSections: listOf(among(['routes'])),
  hiddenRouteItems: listOf(isRouteItemId),
  routeSortModes: byRouteList((stored) => ROUTE_SORT_MODES.find((mode) => mode === stored)),
  routeItemOrder: byRouteList((stored) => (Array.isArray(stored) ? stored.filter(isRouteItemId) : undefined)),
  routeTab: oneOf(ROUTE_LISTS, 'branches'),
}

export const DEFAULT_VIEW_PREFS = readFields(VIEW_PREFS_FIELDS, {})

function text(stored: unknown): string {
  return typeof stored === 'string' ? stored : ''
}

function isRouteItemId(value: unknown): value is string {
  return typeof value === 'string' && ROUTE_ITEM_ID.test(value)
}

/** Leaves out a list whose value gives undefined. */
function byRouteList<Value>(read: (stored: unknown) => Value | undefined): FieldReader<ByRouteList<Value>> {
  return (stored) => {
    if (!isRecord(stored)) return {}
    const values = ROUTE_LISTS.map((list) => [list, read(stored[list])] as const)
    return Object.fromEntries(values.filter(([, value]) => value !== undefined))
  }
}
