/*
 * Offers the two ways into the backup dialog and shows what came of the last one. The mode decides
 * which dialog is open, and the dialog hands its result back as a sentence that outlives it.
 */
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { CardPart } from '../parts/SettingsCard.tsx'
import { DataBackupDialog, type DataBackupMode } from './DataBackupDialog.tsx'
import './LocalBackup.css'

/** The way to another machine, and back to an earlier state of this one. */
export function LocalBackup() {
  // Null means that no dialog is open. Closing unmounts it, so a typed password is gone and the
  // next dialog starts empty.
  const [mode, setMode] = useState<DataBackupMode | null>(null)
  // Kept here and not in the dialog, because a finished backup closes the dialog at once.
  const [outcome, setOutcome] = useState('')
  return (
    <div className="local-backup">
      <CardPart
        title="Local backup"
        about="Create a password-encrypted portable copy of your local workspace, or restore one. Mailbox sign-in tokens are never included."
      >
        {outcome && (
          <p className="local-backup__outcome" role="status">
            {outcome}
          </p>
        )}
        <div className="settings-card__actions">
          <Button tone="primary" onClick={() => setMode('backup')}>
            Back up local data
          </Button>
          <Button onClick={() => setMode('restore')}>Restore backup</Button>
        </div>
        {mode && <DataBackupDialog mode={mode} onClose={() => setMode(null)} onDone={setOutcome} />}
      </CardPart>
    </div>
  )
}
