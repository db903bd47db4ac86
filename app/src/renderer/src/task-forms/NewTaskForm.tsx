import { type FormEvent, useState } from 'react'
import type { CreateTaskRequest } from '#shared/views/tasks.ts'
import { Button } from '../components/Button.tsx'
import type { MenuAnchor } from '../components/context-menu/menu-anchor.ts'
import { Dialog } from '../components/dialog/Dialog.tsx'
import { DialogActions } from '../components/dialog/DialogActions.tsx'
import { dialogInput, Field } from '../components/dialog/Field.tsx'
import { ErrorNote } from '../components/notes/ErrorNote.tsx'
import { useAction } from '../hooks/use-action.ts'
import { MailAnchorSurface } from '../rows/beside-row/MailAnchorSurface.tsx'
import { DueInput } from './DueInput.tsx'
import { sendOnEnter } from './send-on-enter.ts'
import './NewTaskForm.css'

export type NewTask = Omit<CreateTaskRequest, 'threadId'>

export interface NewTaskFormProps {
  /** Of the conversation that the task comes from. */
  readonly subject?: string
  /** The mail's row that the form belongs to. Without one it is a dialog. */
  readonly at?: MenuAnchor
  readonly initial?: Partial<NewTask>
  /** With what the fields say, whenever that changes. */
  readonly onWrite?: (task: NewTask) => void
  /** The form waits for it, and says why it failed: see `addTask`. The owner removes the form when it went well. */
  readonly onSubmit: (task: NewTask) => Promise<unknown>
  readonly onClose: () => void
}

/** A commitment that the user writes down. */
export function NewTaskForm({ subject, at, initial = {}, onWrite, onSubmit, onClose }: NewTaskFormProps) {
  const { running, failure, run } = useAction<'add'>()
  const [hasTitle, setHasTitle] = useState(isText(initial.title))
  const [isWritten, setIsWritten] = useState(false)
  const isBusy = running !== null
  const close = () => {
    if (!isBusy) onClose()
  }
  const add = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    const task = readTask(event.currentTarget)
    if (task.title) run('add', () => onSubmit(task))
  }

  const form = (
    <form
      className="new-task"
      data-attached={at !== undefined}
      onSubmit={add}
      onChange={(event) => {
        setIsWritten(true)
        onWrite?.(readTask(event.currentTarget))
      }}
      onKeyDown={sendOnEnter}
    >
      {failure && <ErrorNote>{failure}</ErrorNote>}
      <Field label="What has to happen">
        <input
          name="title"
          className={dialogInput}
          // biome-ignore lint/a11y/noAutofocus: whoever opens the form wants to type
          autoFocus
          dir="auto"
          defaultValue={initial.title}
          placeholder="Send the written objection to the surcharge"
          readOnly={isBusy}
          onChange={({ target }) => setHasTitle(isText(target.value))}
          onKeyDown={(event) => event.key === 'Enter' && event.shiftKey && event.preventDefault()}
        />
      </Field>
      <Field label="Details or definition of done">
        <textarea
          name="details"
          className={dialogInput}
          rows={4}
          dir="auto"
          defaultValue={initial.details}
          placeholder="Useful context, constraints, or what a good result looks like"
          readOnly={isBusy}
        />
      </Field>
      <div className="new-task__row">
        <Field label="Whose it is" grow>
          <input
            name="owner"
            className={dialogInput}
            dir="auto"
            defaultValue={initial.owner}
            placeholder="blank for you"
            readOnly={isBusy}
          />
        </Field>
        <Field label="Due">
          {/* While it is invalid, the browser holds the form back and says why. */}
          <DueInput name="dueAt" defaultValue={initial.dueAt} readOnly={isBusy} />
        </Field>
      </div>
      <DialogActions>
        <Button onClick={close}>Cancel</Button>
        <Button type="submit" tone="primary" disabled={!hasTitle || isBusy} focusableWhenDisabled={isBusy}>
          Add task
        </Button>
      </DialogActions>
    </form>
  )

  if (!at) {
    const source = subject ? `from “${subject}”` : 'personal task · no source email'
    return (
      <Dialog title="New task" subtitle={source} isBusy={isBusy} holdsChoices={isWritten} onClose={onClose}>
        {form}
      </Dialog>
    )
  }
  return (
    <MailAnchorSurface
      at={at}
      subject={subject}
      surfaceLabel="new task"
      ariaLabel={`New task from ${subject || '(no subject)'}`}
      role="dialog"
      width={480}
      onDismiss={close}
    >
      {form}
    </MailAnchorSurface>
  )
}

function readTask(form: HTMLFormElement): NewTask {
  const fields = new FormData(form)
  const text = (name: keyof NewTask) => String(fields.get(name)).trim() || undefined
  return { title: text('title') ?? '', owner: text('owner'), dueAt: text('dueAt'), details: text('details') }
}

function isText(value = ''): boolean {
  return value.trim() !== ''
}
