import type { ReactNode } from 'react'
import './Choice.css'

export interface ChoiceProps {
  readonly isOn: boolean
  readonly onChange: (isOn: boolean) => void
  /** The name of a group of which one is chosen. Without it, this can be on or off by itself. */
  readonly group?: string
  readonly title?: string
  readonly children: ReactNode
}

export function Choice({ isOn, onChange, group, title, children }: ChoiceProps) {
  return (
    <label className="choice" title={title}>
      <input
        type={group ? 'radio' : 'checkbox'}
        name={group}
        checked={isOn}
        onChange={(event) => onChange(event.target.checked)}
      />
      {children}
    </label>
  )
}
