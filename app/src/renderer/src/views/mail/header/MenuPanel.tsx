import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { MenuSurface } from '../../../components/menu/MenuSurface.tsx'
import { menuRows, walkMenuRows } from '../../../components/menu/menu-rows.ts'

export interface MenuPanelProps {
  readonly id: string
  /** It is a part of the menu: a press on it isn't one outside. */
  readonly button: RefObject<HTMLButtonElement | null>
  /** Gives the focus back to the button. */
  readonly onClose: () => void
  /** Leaves the focus where it goes. */
  readonly onLeave: () => void
  readonly children: ReactNode
}

export function MenuPanel({ id, button, onClose, onLeave, children }: MenuPanelProps) {
  const panel = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const rows = menuRows(panel.current)
    const current = rows.find((row) => row.ariaChecked === 'true') ?? rows[0]
    current?.focus()
  }, [])
  useWindowCapture('keydown', (event) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopImmediatePropagation() // it would also leave what lies behind the menu
    onClose()
  })
  useWindowCapture('mousedown', ({ target }) => {
    const isInside = [panel, button].some(({ current }) => target instanceof Node && current?.contains(target))
    if (!isInside) onLeave()
  })
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Tab')
      onLeave() // and Tab goes on from here
    else walkMenuRows(event)
  }
  return (
    <MenuSurface
      ref={panel}
      id={id}
      className="inbox-menu"
      role="menu"
      aria-labelledby={`${id}-trigger`}
      tabIndex={-1}
      onKeyDown={press}
    >
      {children}
    </MenuSurface>
  )
}

/** Hears of the event before any control can keep it to itself. */
function useWindowCapture<Name extends 'keydown' | 'mousedown'>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
): void {
  const hear = useEffectEvent(listener)
  useEffect(() => {
    const listen = (event: WindowEventMap[Name]) => hear(event)
    window.addEventListener(name, listen, true)
    return () => window.removeEventListener(name, listen, true)
  }, [name])
}
