/*
 * Offers the release notes of the running version, if it has any, and copies its identity text to
 * the clipboard, telling the outcome in a status region.
 */
import { useState } from 'react'
import type { AppInfo } from '#shared/views/status.ts'
import { Button } from '../../../components/Button.tsx'
import type { Attempt } from '../../../hooks/use-problem.ts'
import { buildIdentityText, releaseNotesFor } from '../../../window/updates/release-notes.ts'

export interface VersionButtonsProps {
  readonly info: AppInfo
  readonly attempt: Attempt
  readonly onOpenWhatsNew: () => void
}

export function VersionButtons({ info, attempt, onOpenWhatsNew }: VersionButtonsProps) {
  const [isCopied, setCopied] = useState(false)
  const notes = releaseNotesFor(info.version)
  const copy = async () => {
    // Clearing first empties the status region, so that a second copy is announced again and an
    // earlier success does not stand beside a failure.
    setCopied(false)
    const write = async () => {
      // Thrown inside write, so that a missing clipboard goes through attempt just as a refused
      // write does.
      if (!navigator.clipboard) throw new Error('clipboard access is unavailable.')
      await navigator.clipboard.writeText(buildIdentityText(info, notes))
    }
    setCopied(await attempt(write, 'Could not copy version information'))
  }
  return (
    <div className="settings-card__actions">
      {notes && <Button onClick={onOpenWhatsNew}>What’s new in {notes.version}</Button>}
      <Button onClick={copy}>Copy version information</Button>
      <span className="settings-card__outcome" role="status">
        {isCopied && 'Version information copied.'}
      </span>
    </div>
  )
}
