import './Toggle.css'

export interface ToggleProps {
  readonly on: boolean
  /** What is read out. The row beside the switch shows its own title. */
  readonly label: string
  /** The switch moves when its owner passes the new value. */
  readonly onChange: (on: boolean) => void
  readonly disabled?: boolean
}

export function Toggle({ on, label, onChange, disabled = false }: ToggleProps) {
  return (
    <button
      type="button"
      className="ui-toggle"
      role="switch"
      aria-checked={on}
      aria-label={label}
      disabled={disabled}
      onClick={() => onChange(!on)}
    >
      <span className="ui-toggle__knob" aria-hidden="true" />
    </button>
  )
}
