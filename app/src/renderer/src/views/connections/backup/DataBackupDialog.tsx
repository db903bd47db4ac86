/*
 * Asks for a password and then has the bridge write a backup or restore one, with one dialog
 * serving both directions. The mode picks the texts, the bridge call and whether the password must
 * be typed twice. A submit passes the `mayRun` check and goes through `useAction`, which supplies
 * the running state and the failure that is shown. The status in the answer decides what follows:
 * a created backup closes the dialog, a restart locks it, and another answer leaves it open for a
 * new try.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { BACKUP_PASSWORD_LENGTH } from '#shared/backup-password.ts'
import { Button } from '../../../components/Button.tsx'
import { Dialog } from '../../../components/dialog/Dialog.tsx'
import { DialogActions } from '../../../components/dialog/DialogActions.tsx'
import { dialogInput, Field } from '../../../components/dialog/Field.tsx'
import { ErrorNote } from '../../../components/notes/ErrorNote.tsx'
import { useAction } from '../../../hooks/use-action.ts'
import './DataBackupDialog.css'

export type DataBackupMode = 'backup' | 'restore'

export interface DataBackupDialogProps {
  readonly mode: DataBackupMode
  readonly onClose: () => void
  /** Hears what was done, in a sentence for the user. */
  readonly onDone: (message: string) => void
}

/**
 * The hint is built from the same constant that `mayRun` checks, so the text and the limit cannot
 * drift apart.
 */
const RULE = `Use at least ${BACKUP_PASSWORD_LENGTH} characters. This password cannot be recovered.`

const TEXTS = {
  backup: {
    title: 'Back up local data',
    subtitle: 'portable · password-encrypted',
    about:
      'Includes the mail mirror, tasks, drafts, decisions, preferences and memory. Mailbox sign-in tokens are excluded, so another machine may ask you to reconnect.',
    password: 'Create a backup password',
    submit: 'Choose save location',
    submitting: 'Creating backup…',
  },
  restore: {
    title: 'Restore local data',
    subtitle: 'replaces this machine’s local workspace',
    about:
      'This replaces the mail mirror, tasks, drafts, decisions, preferences and memory on this machine, then restarts the app. The current files are retained as a timestamped recovery copy.',
    password: 'Backup password',
    submit: 'Choose backup to restore',
    submitting: 'Checking backup…',
  },
}

/** Takes the password. The system then asks for the file, and after a restore the application ends with this dialog open. */
export function DataBackupDialog({ mode, onClose, onDone }: DataBackupDialogProps) {
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')
  // Separate from `running`, which covers just the bridge call: the wait for the restart begins
  // when that call has already been answered.
  const [isRestarting, setRestarting] = useState(false)
  const { running, failure, run } = useAction<DataBackupMode>()
  const passwordField = useRef<HTMLInputElement>(null)
  const submitButton = useRef<HTMLButtonElement>(null)
  const hintId = useId()
  const texts = TEXTS[mode]
  const isBackup = mode === 'backup'
  const isBusy = running !== null || isRestarting
  // A restore has no second field, so its confirmation stays empty and must not be compared.
  // Otherwise a typed password would count as a mismatch and the restore could not be submitted.
  const isMatching = !isBackup || password === confirmation
  // The password is measured as typed, spaces included: "nine char" has 9 characters and stays
  // refused where 10 are required.
  const mayRun = password.length >= BACKUP_PASSWORD_LENGTH && isMatching && !isBusy

  // After a failed restore the password is focused and selected, so that typing replaces it. A
  // disabled input cannot take focus, which is why this happens in an effect, after the render
  // that shows the failure, and not in `carryOut`. A failed backup leaves the focus on the submit
  // button.
  useEffect(() => {
    if (!failure || isBackup) return
    passwordField.current?.focus() // most often the password is the reason
    passwordField.current?.select()
  }, [failure, isBackup])

  // A cancelled file choice matches neither branch, so the dialog stays open with the password
  // still in it. A rejected call skips both branches and reaches the user as `failure`.
  const carryOut = async () => {
    const { tolvane } = window
    const outcome = await (isBackup ? tolvane.backupStore(password) : tolvane.restoreStore(password))
    if (outcome.status === 'created') {
      // The message goes to the parent before the dialog is closed, because the parent is what
      // still shows it afterwards.
      onDone(`Backup saved as ${outcome.fileName}.`)
      onClose()
    } else if (outcome.status === 'restarting') {
      onDone(`Restoring ${outcome.fileName}… TolvaneMail is restarting.`)
      // Nothing sets this back. It keeps `isBusy` true once the action is over, so that fields and
      // buttons stay locked until the application ends.
      setRestarting(true)
    }
  }
  const submit = () => {
    // Enter in the password field gets here without passing the disabled button, so the condition
    // has to be checked again.
    if (!mayRun) return
    // The inputs are disabled while the action runs, and a disabled input cannot keep the focus.
    // The button can, since it is told to stay focusable while busy.
    submitButton.current?.focus() // the field is about to lose it
    void run(mode, carryOut)
  }
  const pressKey = (event: KeyboardEvent) => {
    // A held key must not submit again and again, and while text is being composed with an input
    // method, Enter accepts a suggestion and does not mean submit.
    if (event.key === 'Enter' && !event.repeat && !event.nativeEvent.isComposing) submit()
  }

  return (
    <Dialog
      title={texts.title}
      subtitle={texts.subtitle}
      width={480}
      isBusy={isBusy}
      holdsChoices={password !== ''}
      onClose={onClose}
    >
      <p>{texts.about}</p>
      {!isBackup && (
        <ErrorNote>
          Only restore a backup you created. Changes made since that backup will not appear in the restored workspace.
        </ErrorNote>
      )}
      {failure && <ErrorNote>{failure}</ErrorNote>}
      {isRestarting && (
        <p className="data-backup__restarting" role="status">
          Backup verified. TolvaneMail is restarting…
        </p>
      )}
      <Field label={texts.password}>
        <input
          ref={passwordField}
          type="password"
          className={dialogInput}
          autoFocus
          autoComplete={isBackup ? 'new-password' : 'current-password'}
          aria-describedby={hintId}
          disabled={isBusy}
          value={password}
          onChange={(event) => setPassword(event.target.value)}
          onKeyDown={pressKey}
        />
      </Field>
      {isBackup && (
        <Field label="Confirm the backup password">
          <input
            type="password"
            className={dialogInput}
            autoComplete="new-password"
            aria-describedby={hintId}
            aria-invalid={confirmation !== '' && !isMatching}
            disabled={isBusy}
            value={confirmation}
            onChange={(event) => setConfirmation(event.target.value)}
          />
        </Field>
      )}
      <p id={hintId} className="data-backup__hint" data-wrong={!isMatching} role="status">
        {isMatching ? RULE : 'The passwords do not match.'}
      </p>
      <DialogActions>
        <Button disabled={isBusy} onClick={() => onClose()}>
          Cancel
        </Button>
        <Button
          ref={submitButton}
          tone={isBackup ? 'primary' : 'danger'}
          disabled={!mayRun}
          focusableWhenDisabled={isBusy}
          onClick={submit}
        >
          {isRestarting ? 'Restarting…' : isBusy ? texts.submitting : texts.submit}
        </Button>
      </DialogActions>
    </Dialog>
  )
}
