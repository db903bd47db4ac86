import type { ComponentProps, KeyboardEvent } from 'react'
import './menu.css'

export interface MenuRowProps extends Omit<ComponentProps<'div'>, 'onClick' | 'className'> {
  /** Draws a tick. Whoever uses the row tells assistive technology, with `aria-checked`. */
  readonly check?: boolean
  readonly danger?: boolean
  readonly disabled?: boolean
  /** The keyboard's cursor is here: lit as under the pointer. */
  readonly active?: boolean
  readonly hint?: string
  readonly onClick: () => void
}

export function MenuRow({ check, danger, disabled, active, hint, onClick, children, ...rest }: MenuRowProps) {
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    if (!disabled) onClick()
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: most menus give their rows a role of their own
    <div
      role="button"
      tabIndex={disabled ? -1 : 0}
      aria-disabled={disabled || undefined}
      onKeyDown={press}
      {...rest}
      className="menu-row"
      data-danger={danger}
      data-active={active}
      onClick={() => !disabled && onClick()}
    >
      <span className="menu-row__tick" aria-hidden="true">
        {check && '✓'}
      </span>
      <span className="menu-row__label">{children}</span>
      {hint && <span className="menu-row__hint">{hint}</span>}
    </div>
  )
}
