/*
 * Tells the user that no mailbox can be connected yet and gives two ways on: the button to
 * first-run setup, or writing the ids into the file at envPath and restarting. It keeps no state;
 * AccountsCard decides when it appears and where the button leads.
 */
import { Button } from '../../../components/Button.tsx'
import { Value } from '../../setup/forms/Value.tsx'
import './NotConfigured.css'

export interface NotConfiguredProps {
  /** The file that the ids are kept in. */
  readonly envPath: string
  readonly onOpenSetup: () => void
}

/** No provider knows this application yet. */
export function NotConfigured({ envPath, onOpenSetup }: NotConfiguredProps) {
  // The redirect URI is fixed text, while the path of the file comes from the connection status.
  return (
    <div className="settings-card__step">
      <p className="settings-card__warning">No mailbox is configured yet.</p>
      <p>
        First-run setup asks which service you use — Outlook or Gmail — and takes the ids from your Entra app
        registration or Google Cloud project accordingly. It signs you in without a restart.
      </p>
      <Button tone="primary" onClick={onOpenSetup}>
        Open First-run setup
      </Button>
      <p className="not-configured__other">
        Or write them yourself and restart. This install reads <Value>http://localhost:8400</Value> as its redirect URI,
        and its file is:
        <br />
        <Value>{envPath}</Value>
      </p>
    </div>
  )
}
