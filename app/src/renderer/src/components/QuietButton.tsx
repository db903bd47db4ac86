import type { ReactNode } from 'react'
import { pressOnce } from './Button.tsx'
import { firstClick } from './first-click.ts'
import './QuietButton.css'

export interface QuietButtonProps {
  readonly onClick: () => void
  readonly disabled?: boolean
  /** For one that may be disabled while it has the focus, which would else fall to the page. */
  readonly focusableWhenDisabled?: boolean
  readonly title?: string
  /** Where the visible word says too little by itself. */
  readonly label?: string
  /** The id of what else there is to know before the press. */
  readonly describedBy?: string
  /** For one that opens and closes something: whether that is open, and its id. */
  readonly expanded?: boolean
  readonly controls?: string
  readonly children: ReactNode
}

/** For what stands beside the text and must not draw the eye from it. */
export function QuietButton(props: QuietButtonProps) {
  const {
    onClick,
    disabled = false,
    focusableWhenDisabled = false,
    title,
    label,
    describedBy,
    expanded,
    controls,
    children,
  } = props
  const isSoft = disabled && focusableWhenDisabled
  const press = () => !isSoft && onClick()
  return (
    <button
      type="button"
      className="quiet-button"
      title={title}
      aria-label={label}
      aria-describedby={describedBy}
      aria-expanded={expanded}
      aria-controls={controls}
      disabled={disabled && !isSoft}
      aria-disabled={isSoft || undefined}
      onClick={expanded === undefined ? press : firstClick(press)}
      onKeyDown={pressOnce}
    >
      {children}
    </button>
  )
}
