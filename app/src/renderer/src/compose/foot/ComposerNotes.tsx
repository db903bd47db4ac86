import type { ComposeDraftView } from '#shared/views/compose.ts'
import { QuietButton } from '../../components/QuietButton.tsx'
import { sendStatusStep } from '../rules/send-status.ts'
import type { SendCapability } from '../use-send-capability.ts'
import './ComposerNotes.css'

export interface ComposerNotesProps {
  readonly draft: Pick<ComposeDraftView, 'state' | 'lastError'>
  readonly error: string
  readonly capability: SendCapability
  /** What is newer than the draft, or ''. */
  readonly overtaken: string
}

/** What keeps the draft from being stored or sent, or should. */
export function ComposerNotes({ draft, error, capability, overtaken }: ComposerNotesProps) {
  const { unavailable, hasFailed, checkAgain } = capability
  const problem = error || (sendStatusStep(draft) === 'failed' ? `Not sent: ${draft.lastError}` : '')
  return (
    <div className="composer-notes">
      {problem && <p role="alert">{problem}</p>}
      {hasFailed && (
        <p role="alert">
          Could not check mailbox sending. <QuietButton onClick={checkAgain}>Retry check</QuietButton>
        </p>
      )}
      {overtaken && <p>{overtaken}</p>}
      {unavailable && <p className="composer-notes__late">{unavailable}</p>}
      {draft.state === 'send_unknown' && (
        <p>Send status unknown. Recheck Sent is read-only; it never retries delivery. {draft.lastError}</p>
      )}
    </div>
  )
}
