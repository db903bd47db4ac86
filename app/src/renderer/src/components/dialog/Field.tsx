import type { ReactNode } from 'react'
import './Field.css'

/** The class of every text field, text area and date field. */
export const dialogInput = 'dialog-input'

export interface FieldProps {
  readonly label: string
  /** Takes what its row of fields leaves free. */
  readonly grow?: boolean
  /** The control that the label names and that a click on it reaches. */
  readonly children: ReactNode
}

export function Field({ label, grow = false, children }: FieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
    <label className="field" data-grow={grow}>
      <span className="field__label">{label}</span>
      {children}
    </label>
  )
}
