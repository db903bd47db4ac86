import type { ReactNode } from 'react'
import './Choice.css'

export interface ChoiceProps {
  readonly isOn: boolean
  readonly onChange: (isOn: boolean) => void
  /** The name of a group of which one is chosen. Without it, this can be on or off by itself. */
  readonly group?: string
  readonly title?: string
  /** It can't be changed now, and keeps the focus meanwhile. */
  readonly isBusy?: boolean
  readonly children: ReactNode
}

export function Choice({ isOn, onChange, group, title, isBusy = false, children }: ChoiceProps) {
  return (
    <label className="choice" title={title}>
      <input
        type={group ? 'radio' : 'checkbox'}
        name={group}
        checked={isOn}
        aria-disabled={isBusy || undefined}
        onChange={(event) => !isBusy && onChange(event.target.checked)}
      />
      {children}
    </label>
  )
}
