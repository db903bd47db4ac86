import { type RefObject, useId } from 'react'
import { flushSync } from 'react-dom'
import { QuietButton } from '../../components/QuietButton.tsx'
import type { EditorState } from '../draft/editor-state.ts'
import { ADDRESS_FIELDS, type AddressFieldName, showCopyRows } from '../rules/recipient-rules.ts'
import { AddressField } from './AddressField.tsx'
import './composer-row.css'

const LABELS: Readonly<Record<AddressFieldName, string>> = { to: 'To', cc: 'Cc', bcc: 'Bcc' }

export type AddressInputs = Readonly<Record<AddressFieldName, RefObject<HTMLTextAreaElement | null>>>

export interface ComposerFieldsProps {
  readonly editor: EditorState
  readonly inputs: AddressInputs
  readonly activeField: AddressFieldName | null
  readonly copiesOpen: boolean
  readonly locked: boolean
  readonly readOnly: boolean
  /** Send was refused over a recipient. */
  readonly revealed: boolean
  readonly onChange: (field: keyof EditorState, text: string) => void
  readonly onActiveField: (field: AddressFieldName | null) => void
  readonly onLeave: () => void
  readonly onOpenCopies: () => void
}

/** Whom the message is to, and what it is about. */
export function ComposerFields(props: ComposerFieldsProps) {
  const { editor, inputs, activeField, copiesOpen, locked, readOnly, revealed } = props
  const { onChange, onActiveField, onLeave, onOpenCopies } = props
  const id = useId()
  const hasCopyRows = showCopyRows({ open: copiesOpen, cc: editor.cc, bcc: editor.bcc, activeField })
  const openCopies = () => {
    flushSync(onOpenCopies)
    inputs.cc.current?.focus()
  }
  const rows = hasCopyRows ? ADDRESS_FIELDS : (['to'] as const)
  return (
    <div className="composer__fields">
      {rows.map((field) => (
        <AddressField
          key={field}
          id={`${id}-${field}`}
          label={LABELS[field]}
          value={editor[field]}
          disabled={locked}
          readOnly={readOnly}
          focused={activeField === field}
          revealed={revealed}
          inputRef={inputs[field]}
          trailing={
            !hasCopyRows && (
              <QuietButton title="Add Cc or Bcc recipients" disabled={locked} onClick={openCopies}>
                Cc Bcc
              </QuietButton>
            )
          }
          onChange={(text) => onChange(field, text)}
          onFocus={() => onActiveField(field)}
          onBlur={() => {
            onActiveField(null)
            onLeave()
          }}
        />
      ))}
      <div className="composer-row">
        <label className="composer-row__label" htmlFor={`${id}-subject`}>
          Subject
        </label>
        <input
          id={`${id}-subject`}
          className="composer-row__input"
          dir="auto"
          autoComplete="off"
          value={editor.subject}
          disabled={locked}
          readOnly={readOnly}
          onChange={(event) => onChange('subject', event.target.value)}
          onBlur={onLeave}
        />
      </div>
    </div>
  )
}
