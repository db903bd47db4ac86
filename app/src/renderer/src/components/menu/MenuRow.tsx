import { type ComponentProps, type KeyboardEvent, useContext } from 'react'
import { CloseMenu } from './Menu.tsx'
import './menu.css'

export interface MenuRowProps extends Omit<ComponentProps<'div'>, 'onClick' | 'className'> {
  /** Only on a row that tells a state. Of several such one holds, unless the row has the role "menuitemcheckbox". */
  readonly check?: boolean
  readonly danger?: boolean
  readonly disabled?: boolean
  readonly hint?: string
  /** The menu has closed by then. */
  readonly onClick: () => void
}

export function MenuRow({ check, danger, disabled = false, hint, onClick, children, ...rest }: MenuRowProps) {
  const closeMenu = useContext(CloseMenu)
  const choose = () => {
    if (disabled) return
    closeMenu()
    onClick()
  }
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    if (!event.repeat) choose() // the key that opened the menu may still be held
  }
  const state = check !== undefined && { role: 'menuitemradio', 'aria-checked': check }
  return (
    <div
      role="menuitem"
      {...state}
      tabIndex={-1}
      aria-disabled={disabled || undefined}
      {...rest}
      className="menu-row"
      data-danger={danger}
      onClick={choose}
      onKeyDown={press}
    >
      <span className="menu-row__tick" aria-hidden="true">
        {check && '✓'}
      </span>
      <span className="menu-row__label">{children}</span>
      {hint && <span className="menu-row__hint">{hint}</span>}
    </div>
  )
}
