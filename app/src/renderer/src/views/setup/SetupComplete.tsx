import { Button } from '../../components/Button.tsx'
import type { Navigate } from '../../window/view-ids.ts'
import './SetupComplete.css'

export function SetupComplete({ onNavigate }: { readonly onNavigate: Navigate<'triage'> }) {
  return (
    <section className="setup-complete" aria-label="Setup complete">
      <div>
        <h2 className="setup-complete__title">Setup complete</h2>
        <p className="setup-complete__detail">Your mailbox, AI route, work profile and agent limits are ready.</p>
      </div>
      <Button tone="primary" onClick={() => onNavigate('triage')}>
        Open Triage
      </Button>
    </section>
  )
}
