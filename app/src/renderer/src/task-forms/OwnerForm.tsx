import { type FormEvent, useState } from 'react'
import { Button } from '../components/Button.tsx'
import { Dialog } from '../components/dialog/Dialog.tsx'
import { DialogActions } from '../components/dialog/DialogActions.tsx'
import { dialogInput, Field } from '../components/dialog/Field.tsx'
import { sendOnEnter } from './send-on-enter.ts'
import './OwnerForm.css'

export interface OwnerFormProps {
  /** Of the task. */
  readonly title: string
  /** Null: it is the user's own. */
  readonly owner: string | null
  /** Who has tasks already, each once. */
  readonly known: readonly string[]
  /** Without a name the task comes back to the user. The owner of the form removes it. */
  readonly onSubmit: (owner?: string) => void
  readonly onClose: () => void
}

/** Gives a task to somebody, or takes it back. */
export function OwnerForm({ title, owner, known, onSubmit, onClose }: OwnerFormProps) {
  const [name, setName] = useState(owner ?? '')
  const others = known.filter((each) => each !== owner)
  const handOver = (event: FormEvent) => {
    event.preventDefault()
    onSubmit(name.trim() || undefined)
  }
  return (
    <Dialog
      title="Hand it over"
      subtitle={`“${title}”`}
      width={420}
      holdsChoices={name !== (owner ?? '')}
      onClose={onClose}
    >
      <form className="owner-form" onSubmit={handOver} onKeyDown={sendOnEnter}>
        {others.length > 0 && (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset can't lay out its legend
          <div className="field" role="group" aria-label={KNOWN}>
            <span className="field__label">{KNOWN}</span>
            <div className="owner-form__known">
              {others.map((each) => (
                <Button key={each} onClick={() => onSubmit(each)}>
                  {each}
                </Button>
              ))}
            </div>
          </div>
        )}
        <Field label="Or someone else">
          <input
            className={dialogInput}
            autoFocus
            dir="auto"
            value={name}
            placeholder="blank to take it back"
            onChange={({ target }) => setName(target.value)}
          />
        </Field>
        <DialogActions>
          <Button onClick={onClose}>Cancel</Button>
          {owner !== null && <Button onClick={() => onSubmit()}>Take it back</Button>}
          <Button type="submit" tone="primary">
            Hand over
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  )
}

const KNOWN = 'Someone already on your tasks'
