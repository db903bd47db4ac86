import type { RouteList } from '#shared/views/preferences.ts'
import type { SidebarSection, SidebarSortMode } from '#shared/views/sidebar.ts'

/** How things stood before a row or a section was moved. */
export type ReorderUndo =
  | ({ readonly kind: 'stored-item'; readonly itemId: string } & StoredItemOrigin)
  | RouteOrder
  | { readonly kind: 'sections'; readonly order: readonly string[] }

export interface StoredItemOrigin {
  readonly sectionId: string
  /** Among all rows of the section, hidden ones included. */
  readonly index: number
}

/** The rows of one of the two lists of routes, hidden ones included. */
export interface RouteOrder {
  readonly kind: 'route-items'
  readonly sectionId: RouteList
  readonly order: readonly string[]
  readonly sortMode: SidebarSortMode
}

export interface SectionMove {
  readonly fromId: string
  readonly toId: string
}

/** Undefined for a row of the routes, which no stored section has. */
export function storedItemOrigin(layout: readonly SidebarSection[], itemId: string): StoredItemOrigin | undefined {
  for (const { id, items } of layout) {
    const index = items.findIndex((item) => item.id === itemId)
    if (index !== -1) return { sectionId: id, index }
  }
  return undefined
}

/**
 * The moves that bring the sections back into the saved order. It settles them from the first place on, so that each move
 * goes up, where a section lands before the one that stood there. Sections that came later end up behind.
 */
export function sectionRestoreMoves(saved: readonly string[], current: readonly string[]): SectionMove[] {
  const moves: SectionMove[] = []
  let order = current
  for (const [place, fromId] of saved.filter((id) => current.includes(id)).entries()) {
    const toId = order[place]
    if (toId === undefined || toId === fromId) continue
    moves.push({ fromId, toId })
    order = order.filter((id) => id !== fromId).toSpliced(place, 0, fromId)
  }
  return moves
}
