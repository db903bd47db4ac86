export type SidebarSortMode = 'manual' | 'alpha' | 'volume'
export type SidebarDot = 'decision' | 'draft' | 'waiting' | 'ok' | 'muted'

/** Flags are numbers, as the store holds them. */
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

export type SidebarMutation =
  /** `toIndex` counts without the moved item. */
  | { readonly kind: 'moveItem'; readonly itemId: string; readonly toSectionId: string; readonly toIndex: number }
  | { readonly kind: 'moveSection'; readonly fromId: string; readonly toId: string }
  | { readonly kind: 'patchSection'; readonly id: string; readonly patch: SidebarSectionPatch }
  | { readonly kind: 'toggleHidden'; readonly itemId: string }
  | { readonly kind: 'restoreHidden'; readonly sectionId: string }
  | { readonly kind: 'addItem'; readonly sectionId: string; readonly label?: string }
  | { readonly kind: 'renameItem'; readonly itemId: string; readonly label: string }
  | { readonly kind: 'removeItem'; readonly itemId: string }
  | { readonly kind: 'addSection'; readonly title?: string }
  | { readonly kind: 'removeSection'; readonly id: string }
  | { readonly kind: 'reset' }

export interface SidebarSectionPatch {
  readonly title?: string
  readonly collapsed?: boolean
  readonly sortMode?: SidebarSortMode
}
