import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import './NameField.css'

export interface NameFieldProps {
  readonly label: string
  /** As it is stored. */
  readonly name: string
  /** The user has asked for this one field. */
  readonly takesFocus?: boolean
  /** Called when the field is left with another text in it. */
  readonly onRename: (name: string) => void
  readonly onLeave?: () => void
  /** Gives the focus to what comes after the field. */
  readonly onEnter: () => void
  /** By then the stored name is back. */
  readonly onEscape?: () => void
}

export function NameField({ label, name, takesFocus, onRename, onLeave, onEnter, onEscape }: NameFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  useLayoutEffect(() => {
    if (field.current) field.current.value = name
  }, [name])
  useLayoutEffect(() => {
    if (!takesFocus) return
    field.current?.focus()
    field.current?.select()
  }, [takesFocus])

  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing) return // the key belongs to the input method
    if (event.key === 'Escape') {
      event.currentTarget.value = name
      onEscape?.()
    } else if (event.key === 'Enter') onEnter()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <input
      ref={field}
      className="app-sidebar__name-field"
      aria-label={label}
      defaultValue={name}
      onKeyDown={press}
      onBlur={({ currentTarget }) => {
        if (currentTarget.value !== name) onRename(currentTarget.value)
        onLeave?.()
      }}
    />
  )
}
