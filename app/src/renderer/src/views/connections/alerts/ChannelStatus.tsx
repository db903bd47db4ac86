/*
 * Shows how the alert connection stands: colour and title from the status, then destination, last
 * delivery, queue and error. Once connected it also offers a test and a disconnect. Both go to
 * onChange under a name and with a function that resolves to the new status, and the name in
 * running changes the label of the test button.
 */
import type { RemoteNotificationStatus } from '#shared/views/notifications.ts'
import { Button } from '../../../components/Button.tsx'
import { formatWhen } from '../../../components/format-when.ts'
import { StatusRow } from '../parts/StatusRow.tsx'
import type { ChannelProps } from './channel-action.ts'
import { statusColor, statusLine } from './remote-status.ts'
import './ChannelStatus.css'

/** Where alerts go now, and how the last ones fared. */
export function ChannelStatus({ status, isConnected, running, onChange }: ChannelProps) {
  // Any running action counts, also one from ConnectService or the rules, since they share one
  // running name.
  const isBusy = running !== null
  // The live region is there even while the status is undefined, so screen readers can announce
  // the text that comes into it later.
  return (
    <div className="channel-status" aria-live="polite">
      <StatusRow
        color={statusColor(status)}
        title={statusLine(status)}
        detail={
          status && (
            <>
              {detailOf(status)}
              {status.error && <p className="channel-status__error">{status.error}</p>}
            </>
          )
        }
      >
        {isConnected && (
          <>
            <Button
              disabled={isBusy}
              focusableWhenDisabled
              onClick={() => onChange('test', () => window.tolvane.testRemoteNotification())}
            >
              {running === 'test' ? 'Sending…' : 'Test alert'}
            </Button>
            <Button
              tone="danger"
              disabled={isBusy}
              focusableWhenDisabled
              onClick={() => onChange('disconnect', () => window.tolvane.disconnectRemoteNotification())}
            >
              Disconnect
            </Button>
          </>
        )}
      </StatusRow>
    </div>
  )
}

function detailOf({ destinationLabel, lastSuccessfulDelivery, queuedCount }: RemoteNotificationStatus): string {
  // Without a destination the delivery and the queue are left out too; an error still shows, as it
  // is drawn apart from this text.
  if (!destinationLabel) return ''
  const delivered = lastSuccessfulDelivery ? ` · last delivered ${formatWhen(lastSuccessfulDelivery)}` : ''
  const queued = queuedCount > 0 ? ` · ${queuedCount} queued` : ''
  // With the label "Private alerts", no delivery yet and two waiting this gives "Private alerts ·
  // 2 queued".
  return `${destinationLabel}${delivered}${queued}`
}
