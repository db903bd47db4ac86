export type SidebarSortMode = 'manual' | 'alpha' | 'volume'
export type SidebarDot = 'decision' | 'draft' | 'waiting' | 'ok' | 'muted'

/** The screens have a copy of this type, which is checked against it. */
export interface SidebarSection {
  readonly id: string
  readonly title: string
  readonly position: number
  readonly collapsed: 0 | 1
  readonly small: 0 | 1
  readonly sortMode: SidebarSortMode
  readonly items: readonly SidebarItem[]
}

export interface SidebarItem {
  readonly id: string
  readonly sectionId: string
  readonly label: string
  readonly position: number
  /** The view that the row opens, and what to show of it. */
  readonly view: string | null
  readonly focus: string | null
  readonly dot: SidebarDot | null
  readonly meta: string | null
  readonly hidden: 0 | 1
}

interface SeedSection extends Pick<SidebarSection, 'id' | 'title' | 'small'> {
  readonly items: readonly SeedItem[]
}

interface SeedItem extends Pick<SidebarItem, 'id' | 'label' | 'view'>, Partial<Pick<SidebarItem, 'focus' | 'dot'>> {}

export const DRAFTS_ITEM: SeedItem = { id: 'drafts', label: 'Drafts', view: 'drafts', dot: 'draft' }

/** What a new user finds. From then on the sidebar is theirs: a row added here reaches only new stores. */
export const DEFAULT_LAYOUT: readonly SeedSection[] = [
  {
    id: 'views',
    title: 'Views',
    small: 0,
    items: [
      { id: 'mail', label: 'Mail mirror', view: 'mail' },
      { id: 'brief', label: 'Daily brief', view: 'brief' },
      { id: 'triage', label: 'Triage queue', view: 'triage' },
      DRAFTS_ITEM,
      { id: 'board', label: 'Board', view: 'board' },
      { id: 'tasks', label: 'Tasks', view: 'tasks' },
      { id: 'cal', label: 'Calendar', view: 'cal' },
    ],
  },
  {
    id: 'awaiting',
    title: 'Triage queues',
    small: 1,
    items: [
      { id: 'a-dec', label: 'Needs decision', view: 'triage', focus: 'needs_decision', dot: 'decision' },
      { id: 'a-reply', label: 'Needs reply', view: 'triage', focus: 'needs_reply', dot: 'draft' },
      { id: 'a-wait', label: 'Waiting on others', view: 'triage', focus: 'waiting', dot: 'waiting' },
    ],
  },
]
