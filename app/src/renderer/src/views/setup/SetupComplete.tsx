import { Button } from '../../components/Button.tsx'
import { HAS_TRIAGE } from '../../window/to-come.ts'
import type { Navigate } from '../../window/view-ids.ts'
import './SetupComplete.css'

export function SetupComplete({ onNavigate }: { readonly onNavigate: Navigate<'triage' | 'mail'> }) {
  return (
    <section className="setup-complete" aria-label="Setup complete">
      <div>
        <h2 className="setup-complete__title">Setup complete</h2>
        <p className="setup-complete__detail">Your mailbox, AI route, work profile and agent limits are ready.</p>
      </div>
      <Button tone="primary" onClick={() => onNavigate(HAS_TRIAGE ? 'triage' : 'mail')}>
        {HAS_TRIAGE ? 'Open Triage' : 'Open Mail'}
      </Button>
    </section>
  )
}
