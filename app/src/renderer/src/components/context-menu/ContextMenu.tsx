import { type KeyboardEvent, type MouseEvent, useEffect, useId, useRef } from 'react'
import { createPortal } from 'react-dom'
import { MenuLabel } from '../menu/MenuLabel.tsx'
import { MenuRow } from '../menu/MenuRow.tsx'
import { MenuSeparator } from '../menu/MenuSeparator.tsx'
import { MenuSurface } from '../menu/MenuSurface.tsx'
import type { MenuItem } from '../menu/menu-items.ts'
import { dismissMenu } from './dismiss-menu.ts'
import { tabAwayFromMenu } from './focus-destinations.ts'
import type { MenuAnchor } from './menu-anchor.ts'
import { cursorAfter, useCursor } from './use-cursor.ts'
import { useMenuOpener } from './use-menu-opener.ts'
import { useMenuPlacement } from './use-menu-placement.ts'
import { useOutsideDismissal } from './use-outside-dismissal.ts'
import './ContextMenu.css'

export interface ContextMenuProps {
  readonly at: MenuAnchor
  readonly items: readonly MenuItem[]
  /** The owner removes the menu then. It may be called again before that. */
  readonly onClose: () => void
}

/** The menu of a row, drawn over the view at the point where it was asked for. No key pressed in it gets out. */
export function ContextMenu({ at, items, onClose }: ContextMenuProps) {
  const panel = useRef<HTMLDivElement>(null)
  const id = useId()
  const opener = useMenuOpener(at)
  const placed = useMenuPlacement(panel, at)
  const [cursor, setCursor] = useCursor(items)
  const rowId = (index: number) => `${id}-item-${index}`
  const currentRow = cursor === null ? undefined : rowId(cursor)
  const dismiss = () => dismissMenu(opener, onClose)
  useOutsideDismissal(panel, dismiss)
  useEffect(() => {
    if (placed) panel.current?.focus({ preventScroll: true }) // nothing hidden takes the focus
  }, [placed])
  useEffect(() => {
    if (currentRow) document.getElementById(currentRow)?.scrollIntoView({ block: 'nearest' })
  }, [currentRow])

  const choose = (item: MenuItem | undefined) => {
    if (item?.kind !== 'item' || item.disabled) return
    dismiss()
    item.run()
  }
  const press = (event: KeyboardEvent) => {
    event.stopPropagation()
    const next = cursorAfter(event.key, items, cursor)
    if (next !== undefined) setCursor(next)
    else if (event.key === 'Enter' || event.key === ' ') choose(items[cursor ?? -1])
    else if (event.key === 'Escape') dismiss()
    else if (event.key === 'Tab') {
      onClose()
      tabAwayFromMenu(opener, event.shiftKey)
    } else return
    event.preventDefault()
  }

  return createPortal(
    <MenuSurface
      ref={panel}
      className="context-menu"
      style={placed ?? { left: at.x, top: at.y, visibility: 'hidden' }}
      role="menu"
      aria-label="Actions on this thread"
      aria-activedescendant={currentRow}
      tabIndex={-1}
      onKeyDown={press}
      onClick={keepInside}
      onContextMenu={keepInside}
    >
      {items.map((item, index) => (
        <Entry
          key={item.id}
          id={rowId(index)}
          item={item}
          isCurrent={index === cursor}
          onPoint={() => setCursor(index)}
          onChoose={() => choose(item)}
        />
      ))}
    </MenuSurface>,
    document.body,
  )
}

interface EntryProps {
  readonly id: string
  readonly item: MenuItem
  readonly isCurrent: boolean
  readonly onPoint: () => void
  readonly onChoose: () => void
}

function Entry({ id, item, isCurrent, onPoint, onChoose }: EntryProps) {
  if (item.kind === 'separator') return <MenuSeparator />
  if (item.kind === 'label') return <MenuLabel>{item.text}</MenuLabel>
  const { label, check, danger, disabled, hint, note } = item
  return (
    <MenuRow
      id={id}
      role={check === undefined ? 'menuitem' : 'menuitemradio'}
      aria-checked={check}
      tabIndex={-1}
      title={note}
      active={isCurrent}
      {...{ check, danger, disabled, hint }}
      onPointerEnter={onPoint}
      onKeyDown={undefined} // the menu answers all keys; a row with one of its own would run the item twice
      onClick={onChoose}
    >
      {label}
    </MenuRow>
  )
}

/** React passes events on to the row that the menu was opened from, although the menu lies outside it in the page. */
function keepInside(event: MouseEvent): void {
  event.preventDefault()
  event.stopPropagation()
}
