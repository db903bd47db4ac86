export interface OriginalsBoxProps {
  readonly checked: boolean
  readonly disabled: boolean
  readonly onChange: (include: boolean) => void
}

/** Whether a forward takes the files of the message that it forwards. */
export function OriginalsBox({ checked, disabled, onChange }: OriginalsBoxProps) {
  return (
    <label className="composer__originals">
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span>
        Include original attachments <small>(fetched on demand into encrypted local storage)</small>
      </span>
    </label>
  )
}
