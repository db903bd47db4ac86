/*
 * Lists in fixed sentences where mail is kept, what models have to do with it and what can be
 * sent. Only the provider's name and the sentence on sending depend on the connection.
 */
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import { CODEX_KEEPS_NOTHING, MODEL_ACCESS } from '../../components/settings/model-access.ts'
import { SettingsCard } from './parts/SettingsCard.tsx'
import './BoundariesCard.css'

/** What becomes of the user's mail. */
export function BoundariesCard({ connection }: { readonly connection: ConnectionStatus | undefined }) {
  // The account decides, not the mere presence of a status: without one, general words take the
  // place of the name.
  const provider = connection?.account ? providerLabel(connection.provider) : 'your mailbox provider'
  return (
    <SettingsCard title="Data and sending boundaries">
      <ul className="boundaries">
        <li>
          Mail is mirrored into an encrypted database on this PC. Sync still reads the selected folders from {provider}{' '}
          over its provider connection.
        </li>
        <li>
          {MODEL_ACCESS} {CODEX_KEEPS_NOTHING}
        </li>
        <li>{sendingBoundary(connection)}</li>
        <li>Shared mailboxes and calendars are not connected; those require separate tenant consent.</li>
      </ul>
    </SettingsCard>
  )
}

/** The grant decides what is promised. */
function sendingBoundary(connection: ConnectionStatus | undefined): string {
  // Must come before `canSend` is looked at. A status that has not been read yet and one without
  // an account get the same sentence.
  if (!connection?.account) {
    return 'Sending and mailbox-management capabilities are confirmed after a mailbox connects. AI suggestions never become recipients, attachments, sends or moves on their own.'
  }
  // Both sentences presuppose an account. They differ by `canSend` alone, so a changed grant shows
  // at the next render.
  return connection.canSend
    ? 'This mailbox can send the current Composer draft only when you explicitly choose Send. Archive, move, labels and read state also require an explicit action and provider readback; agents do not auto-send or auto-move.'
    : 'This mailbox remains readable in TolvaneMail, but its current grant cannot send. Management controls explain whether re-consent or provider support is missing.'
}
