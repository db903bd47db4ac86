/*
 * Lays out the notes of one release in a dialog, followed by a text that identifies the build. It
 * keeps no state: the dialog's own way of closing and the button both call `onClose`, and the
 * owner decides what is shown.
 */
import type { AppInfo } from '#shared/views/status.ts'
import { Button } from '../../components/Button.tsx'
import { Dialog } from '../../components/dialog/Dialog.tsx'
import { DialogActions } from '../../components/dialog/DialogActions.tsx'
import { buildIdentityText, type ReleaseNotes } from '../../window/updates/release-notes.ts'
import './WhatsNewDialog.css'

export interface WhatsNewDialogProps {
  readonly info: AppInfo
  readonly notes: ReleaseNotes
  readonly onClose: () => void
}

/**
 * Highlights are keyed by their title, so two of one release must not share it.
 */
export function WhatsNewDialog({ info, notes, onClose }: WhatsNewDialogProps) {
  return (
    <Dialog
      title={`What’s new in ${notes.version}`}
      subtitle={`${notes.date} · ${notes.title}`}
      width={560}
      onClose={onClose}
    >
      <p>{notes.summary}</p>
      <ul className="whats-new__highlights">
        {notes.highlights.map(({ title, detail }) => (
          <li key={title}>
            <strong>{title}</strong>
            <p>{detail}</p>
          </li>
        ))}
      </ul>
      <pre className="whats-new__build selectable">{buildIdentityText(info, notes)}</pre>
      <DialogActions>
        <Button tone="primary" onClick={onClose}>
          Got it
        </Button>
      </DialogActions>
    </Dialog>
  )
}
