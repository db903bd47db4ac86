/*
 * Turns what the user does to a section into a change of the place where that section is kept.
 * Both makers return the same set of commands, so a caller need not know which kind of section it
 * has. For a stored section each command sends a mutation; for a route list it hands over a
 * function that works out new preferences from the current ones. Folding is decided from the
 * section passed in, so the commands have to be made again once that section changes.
 */
import type { SidebarMutation, SidebarSection, SidebarSortMode } from '#shared/views/sidebar.ts'
import { ROUTE_GROUP_ID, routeItemPrefix } from './routes/route-queues.ts'
import type { Routes } from './routes/use-routes.ts'

/** What the user can do to a section and its rows. Moving them is another matter: see `reorder.ts`. */
export interface SectionCommands {
  /** Or unfolds it. */
  readonly fold: () => void
  readonly sort: (mode: SidebarSortMode) => void
  /** Or shows it again. */
  readonly toggleHidden: (itemId: string) => void
  /**
   * Covers this section's rows only; for the routes, those of the one list that the section's id
   * names.
   */
  readonly restoreHidden: () => void
  /** Null for the routes: their names and rows are the Sorter's. */
  readonly edit: EditCommands | null
}

export interface EditCommands {
  readonly rename: (title: string) => void
  readonly remove: () => void
  readonly addItem: () => void
  readonly renameItem: (itemId: string, label: string) => void
  readonly removeItem: (itemId: string) => void
}

export function storedCommands(
  section: SidebarSection,
  change: (mutation: SidebarMutation) => unknown,
): SectionCommands {
  const { id } = section
  const isFolded = section.collapsed === 1
  // The patch takes a boolean, though the section itself holds 0 or 1.
  const unfold = () => change({ kind: 'patchSection', id, patch: { collapsed: false } })
  return {
    fold: () => change({ kind: 'patchSection', id, patch: { collapsed: !isFolded } }),
    sort: (sortMode) => change({ kind: 'patchSection', id, patch: { sortMode } }),
    toggleHidden: (itemId) => change({ kind: 'toggleHidden', itemId }),
    restoreHidden: () => change({ kind: 'restoreHidden', sectionId: id }),
    edit: {
      rename: (title) => change({ kind: 'patchSection', id, patch: { title } }),
      remove: () => change({ kind: 'removeSection', id }),
      addItem() {
        if (isFolded) unfold() // the new row is there to be named
        change({ kind: 'addItem', sectionId: id })
      },
      renameItem: (itemId, label) => change({ kind: 'renameItem', itemId, label }),
      removeItem: (itemId) => change({ kind: 'removeItem', itemId }),
    },
  }
}

export function routeCommands(section: SidebarSection, change: Routes['change']): SectionCommands {
  const { id } = section
  return {
    // Kept under the group's name, not under `id`, so both lists share one fold. The whole array
    // is replaced each time.
    fold: () => change(() => ({ collapsedRouteSections: section.collapsed === 1 ? [] : [ROUTE_GROUP_ID] })),
    sort: (mode) => change(({ routeSortModes }) => ({ routeSortModes: { ...routeSortModes, [id]: mode } })),
    // Membership is tested in the preferences handed in, so two calls in a row cancel out.
    toggleHidden: (itemId) =>
      change(({ hiddenRouteItems: hidden }) => ({
        hiddenRouteItems: hidden.includes(itemId) ? hidden.filter((other) => other !== itemId) : [...hidden, itemId],
      })),
    // The prefix picks out one list: restoring 'vendors' drops 'route:vendor:Lyon' and leaves
    // 'route:branch:Lyon' hidden.
    restoreHidden: () =>
      change(({ hiddenRouteItems }) => ({
        hiddenRouteItems: hiddenRouteItems.filter((itemId) => !itemId.startsWith(routeItemPrefix(id))),
      })),
    edit: null,
  }
}
