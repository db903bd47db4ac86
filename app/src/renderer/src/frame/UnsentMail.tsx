import { flushSync } from 'react-dom'
import { Button } from '../components/Button.tsx'
import type { Navigate, ViewId } from '../window/view-ids.ts'
import { jumpIntoView } from './palette/begin-in-view.ts'
import { useUnsentMail } from './use-unsent-mail.ts'
import './UnsentMail.css'

export interface UnsentMailProps {
  readonly view: ViewId
  readonly onNavigate: Navigate
}

/** At the foot of the sidebar it is in sight whatever the view and however far that is scrolled, and moves none of its rows. */
export function UnsentMail({ view, onNavigate }: UnsentMailProps) {
  const message = useUnsentMail(view)
  if (!message) return null
  const openDrafts = () => {
    flushSync(() => onNavigate('drafts'))
    jumpIntoView() // the button has gone, and Tab would lead on through the sidebar
  }
  return (
    <div className="unsent-mail" role="alert" aria-atomic="true">
      <p className="unsent-mail__message" title={message}>
        {message}
      </p>
      <Button onClick={openDrafts}>Open Drafts</Button>
    </div>
  )
}
