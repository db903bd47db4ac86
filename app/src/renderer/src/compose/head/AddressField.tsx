import { type KeyboardEvent, type ReactNode, type RefObject, useMemo } from 'react'
import { TextArea } from '../../components/TextArea.tsx'
import { addressNote } from '../rules/recipient-rules.ts'
import './AddressField.css'
import './composer-row.css'

export interface AddressFieldProps {
  readonly id: string
  readonly label: string
  readonly value: string
  readonly disabled: boolean
  /** Takes no keys, but keeps the focus. */
  readonly readOnly: boolean
  /** It has the focus. */
  readonly focused: boolean
  /** Send was refused over a recipient: the note shows even while one is typing. */
  readonly revealed: boolean
  readonly inputRef: RefObject<HTMLTextAreaElement | null>
  /** Behind the field, in its row. */
  readonly trailing?: ReactNode
  readonly onChange: (text: string) => void
  readonly onFocus: () => void
  readonly onBlur: () => void
}

/** One kind of recipients. It grows with them: whoever answers to all has to see them all. */
export function AddressField(props: AddressFieldProps) {
  const { id, label, value, disabled, readOnly, focused, revealed, inputRef, trailing, onChange, onFocus, onBlur } =
    props
  const note = useMemo(() => addressNote(value, focused, revealed), [value, focused, revealed])
  const noteId = `${id}-note`
  return (
    <div className="address-field">
      <div className="composer-row">
        <label className="composer-row__label" htmlFor={id}>
          {label}
        </label>
        <TextArea
          inputRef={inputRef}
          id={id}
          className="composer-row__input address-field__input"
          rows={1}
          autoComplete="off"
          spellCheck={false}
          value={value}
          disabled={disabled}
          readOnly={readOnly}
          aria-invalid={note ? true : undefined}
          aria-describedby={note ? noteId : undefined}
          onChange={onChange}
          onKeyDown={keepOneLine}
          onFocus={onFocus}
          onBlur={onBlur}
        />
        {trailing}
      </div>
      {note && (
        <p id={noteId} className="address-field__note" data-visible={note.visible}>
          {note.text}
        </p>
      )}
    </div>
  )
}

/** Only a pasted column has lines. */
function keepOneLine(event: KeyboardEvent): void {
  if (event.key === 'Enter' && !event.nativeEvent.isComposing) event.preventDefault()
}
