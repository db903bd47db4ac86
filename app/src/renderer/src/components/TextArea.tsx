import { type ComponentProps, type RefObject, useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'

export interface TextAreaProps extends Omit<ComponentProps<'textarea'>, 'ref' | 'value' | 'defaultValue' | 'onChange'> {
  readonly inputRef: RefObject<HTMLTextAreaElement | null>
  readonly value: string
  readonly onChange: (text: string) => void
}

/**
 * A field for long texts, which always shows `value`. It does what `value` does on a text area of React's, except that this
 * writes the whole text anew with each key: Ctrl+Z then takes back a single letter, and long texts are slow.
 */
export function TextArea({ inputRef, value, onChange, ...others }: TextAreaProps) {
  const shown = useRef(value)
  useLayoutEffect(() => {
    shown.current = value
    show(inputRef.current, value)
  }, [inputRef, value])
  return (
    <textarea
      {...others}
      ref={inputRef}
      onChange={({ target }) => {
        flushSync(() => onChange(target.value))
        show(target, shown.current) // the owner may have refused the change
      }}
    />
  )
}

/** Text that is set again loses caret, input method and Ctrl+Z. */
function show(field: HTMLTextAreaElement | null, text: string): void {
  if (field && field.value !== text) field.value = text
}
