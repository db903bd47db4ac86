/*
 * Works out what a drop or a key step does to the sidebar, without doing it. Each request is
 * sorted by what is held, checked against the sections on screen, and answered with a Reorder that
 * has both the change and its undo, or with null if nothing would move. Routes and stored things
 * take different ways: a route list gets a whole new order, while a stored row or section gets a
 * single move. The undo is taken from the order before the change, so it must be worked out from
 * sections that don't show the change yet.
 */
import type { SidebarMutation, SidebarSection } from '#shared/views/sidebar.ts'
import { isRouteSection, moveRouteItem } from '../routes/route-queues.ts'
import { moveItemByOffset } from './sidebar-order.ts'
import { type ReorderUndo, type RouteOrder, type StoredItemOrigin, storedItemOrigin } from './sidebar-undo.ts'

/** A row, or the heading of a section. */
export interface Movable {
  /**
   * Also the name of the data attribute by which the element is found on screen, `data-item` or
   * `data-section`.
   */
  readonly kind: 'item' | 'section'
  readonly id: string
}

/**
 * Two nulls count as the same.
 */
export function isSame(one: Movable | null, other: Movable | null): boolean {
  return one?.kind === other?.kind && one?.id === other?.id
}

export interface Reorder {
  readonly moved: Movable
  /** What the user hears of it. */
  readonly note: string
  /**
   * Either one move for the store, or the full order of a list of routes.
   */
  readonly change: Extract<SidebarMutation, { kind: 'moveItem' | 'moveSection' }> | RouteOrder
  readonly undo: ReorderUndo
}

type Sections = readonly SidebarSection[]
type Change = Pick<Reorder, 'change' | 'undo'> | null

/** What it does to drop one thing on another, or null for nothing. `sections` is what the sidebar shows. */
export function reorderByDrop(sections: Sections, held: Movable, target: Movable): Reorder | null {
  const drop = held.kind === 'section' ? dropSection : dropItem
  // The name is looked up even when the drop comes to nothing, so nameOf has to cope with an id
  // that has gone.
  return reorder(held, `${nameOf(sections, held)} moved.`, drop(sections, held.id, target))
}

/** One place up or down. A row stays in its section. */
export function reorderByStep(sections: Sections, moved: Movable, delta: 1 | -1): Reorder | null {
  const step = moved.kind === 'section' ? stepSection : stepItem
  return reorder(
    moved,
    `${nameOf(sections, moved)} moved ${delta === 1 ? 'down' : 'up'}.`,
    step(sections, moved.id, delta),
  )
}

/**
 * A section can't land on a row, even one of another section.
 */
function dropSection(sections: Sections, fromId: string, target: Movable): Change {
  return target.kind === 'section' ? moveSection(sections, fromId, target.id) : null
}

/** On a heading it goes to the top of that section, and on a row to that row's place. */
function dropItem(sections: Sections, itemId: string, target: Movable): Change {
  // A row dropped on itself stays where it is.
  if (itemId === target.id) return null
  const section = target.kind === 'item' ? sectionOf(sections, target.id) : sections.find(({ id }) => id === target.id)
  if (!section) return null
  const ids = itemIds(section)
  // Undefined stands for the top of the section.
  const before = target.kind === 'item' ? target.id : undefined
  if (isRouteSection(section.id)) return orderRoutes(section, moveRouteItem(ids, itemId, before))
  // Dropping a on c in "abc" gives index 2: the store takes a out, leaving "bc", and puts it in at
  // 2 for "bca". Going up, c on a gives index 0 and "cab".
  return moveItem(sections, itemId, { sectionId: section.id, index: before === undefined ? 0 : ids.indexOf(before) })
}

/**
 * Past either end the neighbour is undefined. The routes' heading isn't among these ids, so its
 * index is -1: a step down then finds the first section, and moveSection turns it away.
 */
function stepSection(sections: Sections, sectionId: string, delta: 1 | -1): Change {
  const ids = storedSections(sections).map(({ id }) => id)
  const neighbour = ids[ids.indexOf(sectionId) + delta]
  return neighbour === undefined ? null : moveSection(sections, sectionId, neighbour)
}

function stepItem(sections: Sections, itemId: string, delta: 1 | -1): Change {
  const section = sectionOf(sections, itemId)
  if (section?.sortMode !== 'manual') return null // it would not show
  const order = moveItemByOffset(itemIds(section), itemId, delta)
  if (isRouteSection(section.id)) return orderRoutes(section, order)
  // The place in the new order is already the index that the store wants. For b one down in "abc"
  // the order is "acb", and so the index is 2.
  return moveItem(sections, itemId, { sectionId: section.id, index: order.indexOf(itemId) })
}

/**
 * Both ids have to be stored sections, which rules out the routes on either side. The undo keeps
 * the whole order, not just the old neighbour.
 */
function moveSection(sections: Sections, fromId: string, toId: string): Change {
  const order = storedSections(sections).map(({ id }) => id)
  if (fromId === toId || !order.includes(fromId) || !order.includes(toId)) return null
  return { change: { kind: 'moveSection', fromId, toId }, undo: { kind: 'sections', order } }
}

/** The store counts the index without the row: one that goes down in its section lands behind the row in that place. */
function moveItem(sections: Sections, itemId: string, { sectionId, index }: StoredItemOrigin): Change {
  // Looked up among stored sections only, so a route that is dropped on a stored row has no origin
  // and nothing happens.
  const origin = storedItemOrigin(storedSections(sections), itemId)
  if (!origin || (origin.sectionId === sectionId && origin.index === index)) return null
  return {
    change: { kind: 'moveItem', itemId, toSectionId: sectionId, toIndex: index },
    undo: { kind: 'stored-item', itemId, ...origin },
  }
}

/**
 * `order` is the complete list of ids. If each is where it was, there is nothing to change or
 * undo.
 */
function orderRoutes(section: SidebarSection, order: readonly string[]): Change {
  const { id: sectionId, sortMode } = section
  const before = itemIds(section)
  if (!isRouteSection(sectionId) || order.every((id, place) => id === before[place])) return null
  // An order made by hand makes the list manual, so the undo has to bring back the former sort
  // mode along with the former order.
  return {
    change: { kind: 'route-items', sectionId, order, sortMode: 'manual' },
    undo: { kind: 'route-items', sectionId, order: before, sortMode },
  }
}

/**
 * Passes null through, so that the callers needn't check whether anything moves.
 */
function reorder(moved: Movable, note: string, change: Change): Reorder | null {
  return change && { moved, note, ...change }
}

function nameOf(sections: Sections, { kind, id }: Movable): string {
  // An empty title falls back as well, which is why this isn't `??`.
  if (kind === 'section') return sections.find((section) => section.id === id)?.title || 'Section'
  return sectionOf(sections, id)?.items.find((item) => item.id === id)?.label || 'Row'
}

function storedSections(sections: Sections): Sections {
  return sections.filter(({ id }) => !isRouteSection(id))
}

/**
 * Goes by the row's id alone, so an id must not occur in two sections: the first one found would
 * win.
 */
function sectionOf(sections: Sections, itemId: string): SidebarSection | undefined {
  return sections.find(({ items }) => items.some(({ id }) => id === itemId))
}

function itemIds({ items }: SidebarSection): string[] {
  return items.map(({ id }) => id)
}
