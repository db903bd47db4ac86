import type { ComposeDraftView } from '#shared/views/compose.ts'
import { QuietButton } from '../../components/QuietButton.tsx'
import { sendStatusStep } from '../rules/send-status.ts'
import type { SendCapability } from '../use-send-capability.ts'
import './ComposerNotes.css'

export interface ComposerNotesProps {
  readonly draft: Pick<ComposeDraftView, 'state' | 'lastError'>
  readonly error: string
  readonly capability: SendCapability
}

/** What keeps the draft from being stored or sent. */
export function ComposerNotes({ draft, error, capability }: ComposerNotesProps) {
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
      {unavailable && <p className="composer-notes__late">{unavailable}</p>}
      {draft.state === 'send_unknown' && (
        <p>Send status unknown. Recheck Sent is read-only; it never retries delivery.</p>
      )}
    </div>
  )
}
