import { useEffect, useEffectEvent, useState } from 'react'
import { dialogInput, Field } from '../../components/dialog/Field.tsx'

export interface ProfileFieldProps {
  readonly label: string
  readonly hint: string
  readonly stored: string
  /** Answers whether it went well. */
  readonly onSave: (text: string) => Promise<boolean>
}

/** Saves what was typed as soon as the user turns to something else. What could not be saved stays, for another try. */
export function ProfileField({ label, hint, stored, onSave }: ProfileFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const [isRefused, setRefused] = useState(false)
  const save = async () => {
    const text = typed?.trim()
    const isSaved = !text || text === stored || (await onSave(text))
    setRefused(!isSaved)
    if (isSaved) setTyped((now) => (now === typed ? null : now)) // what was typed meanwhile stays
  }
  useBeforeLeaving(save)
  return (
    <Field label={label}>
      <input
        className={`${dialogInput} selectable`}
        placeholder={hint}
        value={typed ?? stored}
        aria-invalid={isRefused}
        onChange={(event) => setTyped(event.target.value)}
        onBlur={save}
        onKeyDown={(event) => event.key === 'Enter' && save()}
      />
    </Field>
  )
}

/** A key or a click on an alert opens another view, and the field is gone without having lost the focus. */
function useBeforeLeaving(act: () => unknown): void {
  const leave = useEffectEvent(act)
  useEffect(() => {
    const hear = () => void leave()
    window.addEventListener('beforeunload', hear)
    return () => {
      window.removeEventListener('beforeunload', hear)
      hear()
    }
  }, [])
}
