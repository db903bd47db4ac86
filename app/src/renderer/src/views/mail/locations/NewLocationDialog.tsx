/*
 * Asks for a name and has the mailbox create a folder or label with it. A submitted name is first
 * checked here against the names already known, then sent over the bridge, and a refusal from
 * either comes back through the same path: the problem is shown and the text selected for
 * correction. While the request is open the field is read-only and the dialog busy. On success the
 * owner gets the location and has to remove the dialog.
 */
import { type FormEvent, useId, useRef, useState } from 'react'
import type { MailboxCapabilitiesView, MailLocationView } from '#shared/views/mailbox.ts'
import { Button } from '../../../components/Button.tsx'
import { Dialog } from '../../../components/dialog/Dialog.tsx'
import { DialogActions } from '../../../components/dialog/DialogActions.tsx'
import { dialogInput, Field } from '../../../components/dialog/Field.tsx'
import { ipcErrorMessage } from '../../../ipc-error-message.ts'
import { locationNameProblem } from './location-names.ts'
import './NewLocationDialog.css'

export interface NewLocationDialogProps {
  readonly model: MailboxCapabilitiesView['locationModel']
  readonly providerName: string
  /** Names that are taken at the top level. */
  readonly existingNames: readonly string[]
  /** The owner removes the dialog then, as it does when the location is there. */
  readonly onClose: () => void
  readonly onCreated: (location: MailLocationView) => void
}

/** Makes a folder or a label at the top level of the mailbox. */
export function NewLocationDialog({ model, providerName, existingNames, onClose, onCreated }: NewLocationDialogProps) {
  // This changes the wording alone; the request carries just the name.
  const noun = model === 'labels' ? 'label' : 'folder'
  const field = useRef<HTMLInputElement>(null)
  const problemId = useId()
  const [name, setName] = useState('')
  // The empty string stands for no problem, and the alert and the ARIA attributes of the field
  // depend on it.
  const [problem, setProblem] = useState('')
  const [isBusy, setIsBusy] = useState(false)
  // The field keeps the text as typed, while the checks and the request use this trimmed form.
  const wanted = name.trim()

  // The input may still be read-only when this runs after a failed request. It can take focus and
  // selection then, which a disabled input could not.
  const refuse = (reason: string) => {
    setProblem(reason)
    field.current?.focus()
    field.current?.select()
  }
  const create = async (event: FormEvent) => {
    event.preventDefault()
    // The submit button stays enabled while busy, so Enter in the field still gets here, and this
    // check is what prevents a second request.
    if (wanted === '' || isBusy) return
    const reason = locationNameProblem(wanted, existingNames, noun)
    if (reason) return refuse(reason)
    setIsBusy(true)
    setProblem('')
    let location: MailLocationView
    // Just the request is inside the try, so an error thrown by onCreated is not shown as a
    // refused name.
    try {
      location = await window.tolvane.createMailLocation(wanted)
    } catch (error) {
      setIsBusy(false)
      return refuse(ipcErrorMessage(error))
    }
    // isBusy stays true on success, so the form can't send the same name again before the owner
    // has removed it.
    onCreated(location)
  }

  return (
    <Dialog title={`New ${noun}`} width={420} isBusy={isBusy} holdsChoices={wanted !== ''} onClose={onClose}>
      <p>Created at the top level of {providerName}. Mail goes into it only when you choose Move.</p>
      <form className="new-location" onSubmit={create}>
        <Field label="Name">
          <input
            ref={field}
            className={dialogInput}
            autoFocus
            maxLength={255}
            value={name}
            readOnly={isBusy}
            aria-busy={isBusy}
            aria-invalid={problem !== ''}
            aria-describedby={problem ? problemId : undefined}
            onChange={(event) => {
              setName(event.target.value)
              // The problem was about the text that was submitted, so it goes with the first
              // change.
              setProblem('')
            }}
          />
        </Field>
        {problem && (
          <p id={problemId} className="new-location__problem" role="alert">
            {problem}
          </p>
        )}
        <DialogActions>
          <Button disabled={isBusy} onClick={() => onClose()}>
            Cancel
          </Button>
          <Button type="submit" tone="primary" disabled={wanted === ''}>
            {isBusy ? 'Creating…' : `Create ${noun}`}
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  )
}
