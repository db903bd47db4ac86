import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Menu } from '../menu/Menu.tsx'
import { MenuLabel } from '../menu/MenuLabel.tsx'
import { MenuRow } from '../menu/MenuRow.tsx'
import { MenuSeparator } from '../menu/MenuSeparator.tsx'
import type { MenuItem } from '../menu/menu-items.ts'
import type { MenuAnchor } from './menu-anchor.ts'
import { placeMenu } from './menu-placement.ts'
import { useCloseOnMove } from './use-close-on-move.ts'
import { useMenuOpener } from './use-menu-opener.ts'
import './ContextMenu.css'

export interface ContextMenuProps {
  readonly at: MenuAnchor
  readonly items: readonly MenuItem[]
  /** What it is read out as. */
  readonly label?: string
  /** The owner removes the menu then. It may be called again before that. */
  readonly onClose: () => void
}

/** The menu of a row, drawn over the view at the point where it was asked for. */
export function ContextMenu({ at, items, label = 'Actions on this thread', onClose }: ContextMenuProps) {
  const { x, y } = at
  const place = useRef<HTMLDivElement>(null)
  const opener = useMenuOpener(at)
  useCloseOnMove(place, at, () => {
    opener.current?.focus({ preventScroll: true }) // the user is scrolling the list
    onClose()
  })
  const [placed, setPlaced] = useState({ left: x, top: y })
  useLayoutEffect(() => {
    if (!place.current) return
    const { offsetWidth: width, offsetHeight: height } = place.current // not its box, which the entrance shrinks
    setPlaced(placeMenu({ x, y }, { width, height }, { width: innerWidth, height: innerHeight }))
  }, [x, y])
  return createPortal(
    <div ref={place} className="context-menu" style={placed}>
      <Menu
        key={`${x} ${y}`}
        opener={opener}
        aria-label={label}
        onClose={onClose}
        onClick={keepInside}
        onContextMenu={keepInside}
      >
        {items.map((item) => (
          <Entry key={item.id} item={item} />
        ))}
      </Menu>
    </div>,
    document.body,
  )
}

function Entry({ item }: { readonly item: MenuItem }) {
  if (item.kind === 'separator') return <MenuSeparator />
  if (item.kind === 'label') return <MenuLabel>{item.text}</MenuLabel>
  const { label, check, danger, disabled, hint, note, run } = item
  return (
    <MenuRow {...{ check, danger, disabled, hint }} title={note} onClick={run}>
      {label}
    </MenuRow>
  )
}

/** React passes events on to the row that the menu was opened from, although the menu lies outside it in the page. */
function keepInside(event: MouseEvent): void {
  event.preventDefault()
  event.stopPropagation()
}
