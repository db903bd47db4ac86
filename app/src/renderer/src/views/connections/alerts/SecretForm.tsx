import type { ReactNode } from 'react'
import { Button } from '../../../components/Button.tsx'
import { dialogInput, Field } from '../../../components/dialog/Field.tsx'

export interface SecretFormProps {
  readonly label: string
  readonly secret: string
  readonly isBusy: boolean
  /** What its button says. */
  readonly submit: string
  readonly onType: (secret: string) => void
  readonly onSubmit: () => void
  /** Further fields. */
  readonly children?: ReactNode
}

/** Takes what opens a service of the user's. Nobody reads it over their shoulder, and the browser offers none of its own. */
export function SecretForm({ label, secret, isBusy, submit, onType, onSubmit, children }: SecretFormProps) {
  return (
    <form
      className="connect-service__form"
      onSubmit={(event) => {
        event.preventDefault()
        onSubmit()
      }}
    >
      <Field label={label}>
        <input
          className={dialogInput}
          type="password"
          autoComplete="new-password"
          spellCheck={false}
          required
          value={secret}
          onChange={(event) => onType(event.target.value)}
        />
      </Field>
      {children}
      <Button type="submit" tone="primary" disabled={isBusy || secret.trim() === ''} focusableWhenDisabled={isBusy}>
        {submit}
      </Button>
    </form>
  )
}
