import type { KeyboardEvent, MouseEvent, ReactNode, Ref } from 'react'
import './Button.css'

export type ButtonTone = 'default' | 'primary' | 'danger'

export interface ButtonProps {
  readonly onClick?: (event: MouseEvent<HTMLButtonElement>) => void
  readonly tone?: ButtonTone
  readonly disabled?: boolean
  /**
   * For a button that its own click disables: it keeps the focus, which would else fall to the page, and ignores clicks.
   */
  readonly focusableWhenDisabled?: boolean
  readonly title?: string
  /** Where what it says could belong to several rows. */
  readonly 'aria-label'?: string
  readonly type?: 'button' | 'submit' | 'reset'
  readonly ref?: Ref<HTMLButtonElement>
  readonly children: ReactNode
}

export function Button({
  onClick,
  tone = 'default',
  disabled = false,
  focusableWhenDisabled = false,
  title,
  'aria-label': ariaLabel,
  type = 'button',
  ref,
  children,
}: ButtonProps) {
  const isSoft = disabled && focusableWhenDisabled
  return (
    <button
      ref={ref}
      type={type}
      className={`ui-button ui-button--${tone}`}
      title={title}
      aria-label={ariaLabel}
      disabled={disabled && !isSoft}
      aria-disabled={isSoft || undefined}
      onClick={isSoft ? (event) => event.preventDefault() : onClick}
      onKeyDown={pressOnce}
    >
      {children}
    </button>
  )
}

/** For the `onKeyDown` of a button: a held key repeats, and by then another button may have the focus. */
export function pressOnce(event: KeyboardEvent): void {
  if (event.repeat && (event.key === 'Enter' || event.key === ' ')) event.preventDefault()
}
