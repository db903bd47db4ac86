export interface OriginalsBoxProps {
  readonly checked: boolean
  readonly isFetching: boolean
  readonly disabled: boolean
  readonly onChange: (include: boolean) => void
}

/** Whether a forward takes the files of the message that it forwards. */
export function OriginalsBox({ checked, isFetching, disabled, onChange }: OriginalsBoxProps) {
  return (
    <label className="composer__originals">
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span>
        Include original attachments{' '}
        <small>
          {isFetching ? '(being fetched — Send waits for them)' : '(fetched on demand into encrypted local storage)'}
        </small>
      </span>
    </label>
  )
}
