/** Every view of the main window. Nothing else says which texts name one. */
export const ALL_VIEW_IDS = [
  'mail',
  'brief',
  'triage',
  'drafts',
  'board',
  'tasks',
  'cal',
  'agents',
  'memory',
  'log',
  'settings',
  'setup',
] as const

export type ViewId = (typeof ALL_VIEW_IDS)[number]

/** Shows a view, and in some a part of it: a queue of Triage, a tab of Tasks, or the mail of one route. */
export type Navigate<View extends ViewId = ViewId> = (view: View, focus?: string) => void
