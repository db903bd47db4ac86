/*
 * Draws one row of a sidebar section: an icon, then the label or a field to rename it, then what
 * stands at its end. `item` and the flags come from the caller, and what the user does goes back
 * through the callbacks; nothing is stored here. The row is itself a button while it has somewhere
 * to go and holds no control of its own. Its menu opens from the row's own events or, while the
 * section is edited, from a button at the end.
 */
import { dotColor } from '@tolvane/ui/color.ts'
import { type KeyboardEvent, type MouseEvent, useEffect, useRef } from 'react'
import type { SidebarItem } from '#shared/views/sidebar.ts'
import { composeKeyHandlers } from '../components/compose-key-handlers.ts'
import { type MenuAnchor, menuable } from '../components/context-menu/menu-anchor.ts'
import { Dot } from '../components/Dot.tsx'
import { SidebarIcon } from '../components/icons/SidebarIcon.tsx'
import { viewIcon } from '../components/icons/view-icon.ts'
import { NameField } from './NameField.tsx'
import './Row.css'

export interface RowProps {
  readonly item: SidebarItem
  /**
   * Drawn when above zero and the section isn't being edited.
   */
  readonly count: number
  readonly isCurrent: boolean
  /** With its whole section. */
  readonly isEditing: boolean
  /** The user has asked to rename this one row. */
  readonly isNaming: boolean
  readonly canDrag: boolean
  readonly isDropTarget: boolean
  /** Absent for a row that leads nowhere. */
  readonly onOpen?: () => void
  /** Absent for a row whose name isn't the user's. */
  readonly onRename?: (label: string) => void
  /**
   * Called when the name field loses the focus, whether or not the text was changed, and after
   * `onRename` if it was.
   */
  readonly onNamed: () => void
  readonly onMenu: (at: MenuAnchor) => void
}

export function Row(props: RowProps) {
  const { item, count, isCurrent, isEditing, isNaming, canDrag, onRename, onMenu } = props
  const { label, meta } = item
  const row = useRef<HTMLDivElement>(null)
  const menu = menuable(onMenu)
  // Without `onRename` the label stays plain text, even while the whole section is edited.
  const hasField = onRename !== undefined && (isEditing || isNaming)
  // A button must not hold a field or another button, so the row gives up its role, its tab stop
  // and its click while it has either.
  const open = isEditing || hasField ? undefined : props.onOpen
  const press = (event: KeyboardEvent) => {
    if (!open || (event.key !== 'Enter' && event.key !== ' ')) return
    // Otherwise the space bar would also scroll the list.
    event.preventDefault()
    open()
  }
  // Leaving the field is what saves it: the focus moves here, the field blurs, and a changed text
  // goes to `onRename`. After Escape the stored name is already back, so the same blur renames
  // nothing.
  const focusRow = () => row.current?.focus()
  useEffect(() => {
    if (isCurrent) row.current?.scrollIntoView({ block: 'nearest' }) // the user may have come another way
  }, [isCurrent])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it is a button unless it holds some, and always has a menu
    <div
      ref={row}
      className="app-sidebar__row"
      data-item={item.id}
      data-hidden={item.hidden === 1}
      data-drop-target={props.isDropTarget}
      draggable={canDrag}
      title={
        canDrag
          ? `Drag and hold to move ${label} · Alt+↑/↓ · Right-click for options`
          : `Right-click ${label} for options`
      }
      aria-keyshortcuts={canDrag ? 'Alt+ArrowUp Alt+ArrowDown' : undefined}
      aria-current={isCurrent ? 'page' : undefined}
      role={open && 'button'}
      tabIndex={open ? 0 : -1}
      onClick={open}
      onContextMenu={menu.onContextMenu}
      onKeyDown={composeKeyHandlers(menu.onKeyDown, press)}
    >
      <span className="app-sidebar__row-icon">
        <RowIcon {...item} />
      </span>
      {hasField ? (
        <NameField
          label="Row name"
          name={label}
          takesFocus={isNaming}
          onRename={onRename}
          onLeave={props.onNamed}
          onEnter={focusRow}
          onEscape={focusRow}
        />
      ) : (
        <span className="app-sidebar__row-label">{label}</span>
      )}
      {meta && !hasField && <span className="app-sidebar__row-end">{meta}</span>}
      {count > 0 && !isEditing && <span className="app-sidebar__row-end">{count.toLocaleString()}</span>}
      {isEditing && (
        <OptionsButton label={label} onOpen={(at) => onMenu({ ...at, element: row.current ?? undefined })} />
      )}
    </div>
  )
}

/** What leads to a part of a view has the colour of that part. */
function RowIcon({ view, focus, dot }: SidebarItem) {
  // A row for a part of a view skips the icon of the view and shows its dot, or nothing where
  // `dot` is null.
  const icon = focus ? undefined : viewIcon(view)
  if (icon) return <SidebarIcon name={icon} />
  return dot && <Dot color={dotColor[dot]} />
}

/** The row doesn't hear of its presses. */
function OptionsButton({ label, onOpen }: { readonly label: string; readonly onOpen: (at: MenuAnchor) => void }) {
  const press = (event: MouseEvent<HTMLButtonElement>) => {
    event.stopPropagation()
    // The menu is anchored at the lower right corner of the button: a button that ends at 240
    // across and 60 down gives x 240, y 60.
    const { right: x, bottom: y } = event.currentTarget.getBoundingClientRect()
    onOpen({ x, y, focusTarget: event.currentTarget })
  }
  return (
    <button
      type="button"
      className="app-sidebar__icon-button"
      aria-label={`${label} options`}
      title={`${label} options`}
      onMouseDown={(event) => event.stopPropagation()}
      onClick={press}
    >
      <SidebarIcon name="dots" size={15} />
    </button>
  )
}
