/*
 * Turns a section into the rows that are drawn. The items are ordered, then filtered by the query,
 * then cut to the number that is drawn so far, and each one left becomes a `Row` with callbacks
 * bound to its item. Choices in a row's menu go to `commands`, to `onNavigate` or, for renaming,
 * to the state here that says which row shows its field.
 */
import { useState } from 'react'
import type { SidebarItem, SidebarSection } from '#shared/views/sidebar.ts'
import type { MenuAnchor } from '../components/context-menu/menu-anchor.ts'
import type { MenuItem } from '../components/menu/menu-items.ts'
import type { Navigate, ViewId } from '../window/view-ids.ts'
import { buildSidebarMenu } from './menu/sidebar-menu.ts'
import { isSame, type Movable } from './order/reorder.ts'
import { Row } from './Row.tsx'
import { filterRouteItems } from './routes/route-queues.ts'
import type { SectionCommands } from './section-commands.ts'
import { countOf, destinationOf, isActiveRow, orderItems, type SidebarCounts } from './shown-rows.ts'
import { useDrawnRows } from './use-drawn-rows.ts'
import './SectionRows.css'

/** What the rows of all sections have to do with. */
export interface RowSurroundings {
  readonly view: ViewId
  readonly focus: string | undefined
  readonly counts: SidebarCounts
  readonly onNavigate: Navigate
  readonly onRowMenu: (at: MenuAnchor, items: readonly MenuItem[]) => void
  /**
   * One for the whole sidebar: each row compares itself with it, by kind and id.
   */
  readonly dropTarget: Movable | null
}

export interface SectionRowsProps extends RowSurroundings {
  readonly section: SidebarSection
  readonly commands: SectionCommands
  readonly isEditing: boolean
  /** Leaves only the rows whose label has it. */
  readonly query: string
  /** In a box of their own. */
  readonly scroll: boolean
}

export function SectionRows(props: SectionRowsProps) {
  const { section, commands, isEditing, query, scroll, view, focus, counts, dropTarget } = props
  const { edit } = commands
  // The id of the one row being renamed. The menu sets it, and leaving the field clears it.
  const [naming, setNaming] = useState<string | null>(null)
  const drawn = useDrawnRows()
  const rows = filterRouteItems(orderItems(section, counts, isEditing), query)
  // While the section is edited its rows lead nowhere, so none is marked as current.
  const isCurrent = (item: SidebarItem) => !isEditing && isActiveRow(item, view, focus)
  // A box that scrolls draws part of its rows, but must reach the current one, or that row
  // couldn't scroll itself into view. With 50 drawn and the current row at index 79, 80 are drawn.
  // If none is current, `findIndex` gives -1 and the sum is 0, which changes nothing.
  const drawnCount = scroll ? Math.max(drawn.count, rows.findIndex(isCurrent) + 1) : rows.length

  const opener = (item: SidebarItem) => {
    const destination = destinationOf(item)
    // Without a destination there is no function either, and the row is then no button. A null or
    // empty `focus` is passed on as undefined.
    return destination && (() => props.onNavigate(destination, item.focus || undefined))
  }
  const openMenu = (item: SidebarItem, at: MenuAnchor) => {
    const open = opener(item)
    // Hidden items are counted in the section itself, because `rows` may already have left them
    // out.
    const target = {
      hidden: item.hidden === 1,
      hiddenInSection: section.items.filter(({ hidden }) => hidden === 1).length,
      navigable: open !== undefined,
      computed: edit === null,
    }
    const actions = {
      open: () => open?.(),
      rename: () => setNaming(item.id),
      toggleHidden: () => commands.toggleHidden(item.id),
      restoreHidden: commands.restoreHidden,
      // A section without `edit` has nothing to remove from, and the call then does nothing.
      remove: () => edit?.removeItem(item.id),
    }
    props.onRowMenu(at, buildSidebarMenu(target, actions))
  }
  // An empty section without a query gets no message: nothing was looked for.
  if (rows.length === 0 && query.trim() !== '') return <p className="app-sidebar__no-matches">No matches</p>
  return (
    <div className="app-sidebar__rows" data-small={section.small === 1} data-scroll={scroll} onScroll={drawn.onScroll}>
      {rows.slice(0, drawnCount).map((item) => (
        <Row
          key={item.id}
          item={item}
          count={countOf(item, counts)}
          isCurrent={isCurrent(item)}
          isEditing={isEditing}
          isNaming={naming === item.id}
          canDrag={section.sortMode === 'manual'}
          isDropTarget={isSame(dropTarget, { kind: 'item', id: item.id })}
          onOpen={opener(item)}
          onRename={edit ? (label) => edit.renameItem(item.id, label) : undefined}
          onNamed={() => setNaming(null)}
          onMenu={(at) => openMenu(item, at)}
        />
      ))}
    </div>
  )
}
