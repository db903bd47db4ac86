/*
 * Takes an API key in a masked field and hands it to the parent on submit. It keeps the key in its
 * own state just while it is being typed.
 */
import { type FormEvent, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { dialogInput } from '../../../components/dialog/Field.tsx'
import './JevKeyForm.css'

export interface JevKeyFormProps {
  readonly hasKey: boolean
  /**
   * Makes the field read-only instead of disabled, so it can keep the focus during a change.
   */
  readonly isBusy: boolean
  readonly onSave: (key: string) => void
}

/** The key leaves the page with the click, whatever becomes of it. */
export function JevKeyForm({ hasKey, isBusy, onSave }: JevKeyFormProps) {
  const [key, setKey] = useState('')
  const save = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Emptying the state does not touch `key` in this call: it still holds the typed text, which
    // is handed on untrimmed.
    setKey('')
    onSave(key)
  }
  return (
    <form className="jev-key-form" onSubmit={save}>
      <label htmlFor="jev-api-key">{hasKey ? 'Replace API key' : 'API key'}</label>
      <input
        id="jev-api-key"
        className={dialogInput}
        type="password"
        autoComplete="new-password"
        spellCheck={false}
        maxLength={4096}
        readOnly={isBusy}
        value={key}
        onChange={(event) => setKey(event.target.value)}
      />
      <Button type="submit" disabled={isBusy || key.trim() === ''} focusableWhenDisabled={isBusy}>
        Save key
      </Button>
    </form>
  )
}
