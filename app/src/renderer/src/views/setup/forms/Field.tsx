import { dialogInput } from '../../../components/dialog/Field.tsx'
import './Field.css'

export interface FieldProps {
  readonly label: string
  readonly value: string
  readonly onChange: (text: string) => void
  /** Enter means it at once, whatever the form's button thinks: the answer says what is missing. */
  readonly onSubmit: () => void
  readonly placeholder?: string
  /** For a secret: nobody reads it over the shoulder, and the browser offers none of its own. */
  readonly masked?: boolean
  /** What was saved was refused because of it. */
  readonly isWrong?: boolean
}

/** Takes an id as a provider's console shows it. */
export function Field({
  label,
  value,
  onChange,
  onSubmit,
  placeholder = '00000000-0000-0000-0000-000000000000',
  masked = false,
  isWrong = false,
}: FieldProps) {
  return (
    <label className="setup-field">
      <span className="setup-field__label">{label}</span>
      <input
        className={`${dialogInput} setup-field__id selectable`}
        type={masked ? 'password' : 'text'}
        autoComplete={masked ? 'new-password' : 'off'}
        spellCheck={false}
        placeholder={placeholder}
        aria-invalid={isWrong}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => event.key === 'Enter' && onSubmit()}
      />
    </label>
  )
}
