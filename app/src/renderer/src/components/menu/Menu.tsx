import {
  type ComponentProps,
  createContext,
  type FocusEvent,
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useRef,
} from 'react'
import { firstRow, menuRows, rowAfter } from './menu-rows.ts'
import { closeOnEscape } from './open-menus.ts'
import './menu.css'

export interface MenuProps extends ComponentProps<'div'> {
  /** Has the focus again when the menu closes. */
  readonly opener: { readonly current: HTMLElement | null }
  /** The owner removes the menu then. It may be called again before that. */
  readonly onClose: () => void
}

/** Closes the menu around a row. */
export const CloseMenu = createContext(() => {})

/**
 * Every menu. Its rows take the focus: by the arrow keys, Home and End, and under the pointer. Escape, Tab, a press
 * elsewhere and a chosen row close it, and no other key gets out. Where it stands is its owner's to say.
 */
export function Menu({ opener, onClose, className = '', children, ...rest }: MenuProps) {
  const panel = useRef<HTMLDivElement>(null)
  /** The focus goes back first: what is chosen afterwards may remove the row that the menu was opened from. */
  const close = () => {
    opener.current?.focus({ preventScroll: true }) // a list that the user is scrolling stays where it is
    onClose()
  }
  const closeNow = useEffectEvent(close)
  const hear = useEffectEvent(({ target }: Event) => {
    const button = opener.current?.matches('[aria-expanded]') ? opener.current : null // it closes the menu itself
    const isInside = [panel.current, button].some((part) => target instanceof Node && part?.contains(target))
    if (!isInside) close()
  })
  useEffect(() => {
    panel.current?.scrollIntoView({ block: 'nearest' })
    goTo(firstRow(panel.current) ?? panel.current)
    const endEscape = closeOnEscape(() => closeNow())
    const press = (event: Event) => hear(event)
    const presses = ['mousedown', 'contextmenu']
    for (const name of presses) window.addEventListener(name, press, true) // before any control can keep it to itself
    return () => {
      endEscape()
      for (const name of presses) window.removeEventListener(name, press, true)
    }
  }, [])

  const pressKey = (event: KeyboardEvent) => {
    if (event.key === 'Tab') return close() // and the key goes on from there
    event.stopPropagation()
    const next = rowAfter(event.key, menuRows(panel.current), document.activeElement as HTMLElement)
    if (!next) return
    event.preventDefault()
    goTo(next)
  }
  const point = ({ target }: PointerEvent) => {
    const row = menuRows(panel.current).find((each) => target instanceof Node && each.contains(target))
    if (row && row !== document.activeElement) row.focus({ preventScroll: true })
  }
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (relatedTarget === opener.current || currentTarget.contains(relatedTarget)) return
    if (currentTarget.contains(document.activeElement))
      close() // another window has the focus, and may give it back
    else onClose()
  }
  return (
    <div
      ref={panel}
      role="menu"
      tabIndex={-1} // a press on a heading leaves the focus in the menu
      {...rest}
      className={`app-menu-surface ${className}`}
      onKeyDown={pressKey}
      onPointerMove={point}
      onBlur={leave}
    >
      <CloseMenu value={close}>{children}</CloseMenu>
    </div>
  )
}

function goTo(target: HTMLElement | null): void {
  target?.focus({ preventScroll: true })
  target?.scrollIntoView({ block: 'nearest' })
}
