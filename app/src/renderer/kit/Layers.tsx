/*
 * Dialogs of several kinds are opened from a row of buttons: a form, a long text, one that objects
 * to closing, and a stack of three. An opener holds whether its dialog is there and passes down a
 * function that closes it, so the dialogs themselves know nothing of how they were opened.
 */
import { type ReactNode, useState } from 'react'
import { Button } from '../src/components/Button.tsx'
import { Dialog } from '../src/components/dialog/Dialog.tsx'
import { DialogActions } from '../src/components/dialog/DialogActions.tsx'
import { dialogInput, Field } from '../src/components/dialog/Field.tsx'
import { ErrorNote } from '../src/components/notes/ErrorNote.tsx'
import { Specimen } from './Specimen.tsx'
import { useRowMenu } from './use-row-menu.tsx'

export function Layers() {
  return (
    <Specimen name="Dialogs">
      <Opener label="New task">{(close) => <TaskForm close={close} />}</Opener>
      <Opener label="What’s new">{(close) => <LongDialog close={close} />}</Opener>
      <Opener label="Won’t close at first">{(close) => <Unwilling close={close} />}</Opener>
      <Opener label="Three layers">{(close) => <Stacked depth={1} close={close} />}</Opener>
    </Specimen>
  )
}

/**
 * The children are a function, called only while open. The dialog is thus mounted afresh each
 * time, and what was typed or refused before is forgotten.
 */
function Opener({ label, children }: { label: string; children: (close: () => void) => ReactNode }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setIsOpen(true)}>{label}</Button>
      {isOpen && children(() => setIsOpen(false))}
    </>
  )
}

interface Closable {
  readonly close: () => void
}

/**
 * Cancel and 'Create task' both just close; nothing typed here is kept.
 */
function TaskForm({ close }: Closable) {
  return (
    <Dialog title="New task" subtitle="Delivery moved to Thursday · Ana Lindqvist" onClose={close}>
      <Field label="Title">
        <input className={dialogInput} autoFocus />
      </Field>
      <div style={{ display: 'flex', gap: 12 }}>
        <Field label="Owner" grow>
          <input className={dialogInput} />
        </Field>
        <Field label="Due">
          <input className={dialogInput} type="date" style={{ width: 150 }} />
        </Field>
      </div>
      <DialogActions>
        <Button onClick={close}>Cancel</Button>
        <Button tone="primary" onClick={close}>
          Create task
        </Button>
      </DialogActions>
    </Dialog>
  )
}

/**
 * The number in front makes each line unique, which lets the line itself be the key.
 */
function LongDialog({ close }: Closable) {
  return (
    <Dialog title="What’s new" width={560} onClose={close}>
      {Array.from({ length: 24 }, (_, index) => `${index + 1}. Something that is better than it was before.`).map(
        (line) => (
          <p key={line}>{line}</p>
        ),
      )}
    </Dialog>
  )
}

function Unwilling({ close }: Closable) {
  const [isRefusing, setIsRefusing] = useState(false)
  // Returns the value from the current render, not the one just set. The first attempt returns
  // false and brings up the note; the next one, after that render, returns true.
  const beforeClose = () => {
    setIsRefusing(true)
    return isRefusing
  }
  return (
    <Dialog title="Owner" width={420} beforeClose={beforeClose} onClose={close}>
      {isRefusing && <ErrorNote>Not saved yet. Close again to leave it.</ErrorNote>}
      <Field label="Name">
        <input className={dialogInput} defaultValue="Ana" />
      </Field>
    </Dialog>
  )
}

/**
 * Draws itself again through an Opener until depth 3, which has no further button. The widths
 * shrink from 500 to 440 to 380, so the lower layers stay visible at the sides. Each layer is
 * rendered inside the one below, so closing a lower one takes those above it away too.
 */
function Stacked({ depth, close }: Closable & { depth: number }) {
  const { props, menu } = useRowMenu()
  return (
    <Dialog title={`Layer ${depth}`} width={560 - 60 * depth} onClose={close}>
      <p>Escape closes the uppermost layer, and the focus goes back to where it was opened from.</p>
      <div style={{ display: 'flex', gap: 8 }}>
        {depth < 3 && (
          <Opener label={`Open layer ${depth + 1}`}>
            {(closeNext) => <Stacked depth={depth + 1} close={closeNext} />}
          </Opener>
        )}
        <div {...props}>
          <Button>Has a menu</Button>
        </div>
      </div>
      {menu}
    </Dialog>
  )
}
