import { useLayoutEffect, useRef, useState } from 'react'
import { Field } from '../../components/dialog/Field.tsx'
import { DueInput } from '../../task-forms/DueInput.tsx'

export interface DueFieldProps {
  /** '' for none. */
  readonly day: string
  /** What is stored, which the field can't show when it is no day. */
  readonly written: string | null
  readonly disabled: boolean
  readonly onChange: (day: string) => void
  readonly onLeave: () => void
}

/** The day as it was stays while another is half typed. Whoever leaves the field so is told why nothing has changed. */
export function DueField({ day, written, disabled, onChange, onLeave }: DueFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  const shown = useRef('')
  const [problem, setProblem] = useState('')
  useLayoutEffect(() => {
    const input = field.current
    const isHalfTyped = !disabled && input?.validity.valid === false
    if (!input || isHalfTyped) return
    input.value = day
    shown.current = input.value // empty for a text that is no day
    setProblem('')
  }, [day, disabled])

  const read = () => {
    const { value = '', validity } = field.current ?? {}
    if (!validity?.valid) return
    setProblem('')
    if (value === shown.current) return
    shown.current = value
    onChange(value)
  }
  return (
    <div className="due-field">
      <Field label="Due">
        <DueInput
          ref={field}
          title={written ?? undefined}
          disabled={disabled}
          aria-invalid={problem !== ''}
          onInput={read}
          onKeyUp={read} // a field that is emptied part by part tells of the first part alone
          onBlur={() => {
            read()
            setProblem(field.current?.validationMessage ?? '')
            onLeave()
          }}
        />
      </Field>
      {problem && <p role="alert">{problem}</p>}
    </div>
  )
}
