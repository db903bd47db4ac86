import { addSeparator, type MenuItem, trimTrailing } from '../../components/menu/menu-items.ts'

/** The row that the menu acts on. */
export interface SidebarMenuTarget {
  /** Then it shows only because its section is being edited. */
  readonly hidden: boolean
  /** This row included. */
  readonly hiddenInSection: number
  /** A click on it would open a view. */
  readonly navigable: boolean
  /** The Sorter named it, and it goes with the last thread of that name. */
  readonly computed: boolean
}

export interface SidebarMenuActions {
  readonly open: () => void
  readonly rename: () => void
  readonly toggleHidden: () => void
  readonly restoreHidden: () => void
  readonly remove: () => void
}

export function buildSidebarMenu(target: SidebarMenuTarget, actions: SidebarMenuActions): MenuItem[] {
  const { hidden, hiddenInSection, navigable, computed } = target
  const items: MenuItem[] = []
  const add = (id: string, label: string, run: () => void, more: { danger?: boolean; note?: string } = {}) =>
    items.push({ kind: 'item', id, label, disabled: false, run, ...more })

  if (navigable && !hidden) add('open', 'Go here', actions.open)
  addSeparator(items, 'sep-edit')
  if (!computed) add('rename', 'Rename…', actions.rename)
  add('toggle-hidden', hidden ? 'Show this row' : 'Hide this row', actions.toggleHidden)
  if (hiddenInSection > 1) add('restore-hidden', `Show all ${hiddenInSection} hidden here`, actions.restoreHidden)
  if (!computed) {
    addSeparator(items, 'sep-remove')
    add('remove', 'Remove this row', actions.remove, {
      danger: true,
      note: 'Gone from the sidebar. Hide it instead if you might want it back.',
    })
  }
  return trimTrailing(items)
}
