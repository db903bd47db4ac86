import type { ViewPrefs } from './views/preferences.ts'

/** What a new user starts with. A window that can't read the stored preferences works with these. */
export const DEFAULT_VIEW_PREFS: ViewPrefs = {
  mailTab: 'all',
  mailGrouping: 'list',
  mailRoute: '',
  mailRailHidden: false,
  boardRoute: '',
  calendarMode: 'month',
  calendarKinds: ['task', 'follow_up', 'mail_deadline', 'snooze'],
  calendarIncludeCompleted: false,
  triageTab: 'all',
  triageCollapsed: [],
  collapsedRouteSections: [],
  hiddenRouteItems: [],
  routeSortModes: {},
  routeItemOrder: {},
  routeTab: 'branches',
}
