/*
 * Tells the user how to reach their bot while a Telegram pairing is open, with the bot's name and
 * the code taken from the status. The button merely calls onFinish; ConnectService does the check
 * and stops drawing this step once the status is no longer 'pairing'.
 */
import type { RemoteNotificationStatus } from '#shared/views/notifications.ts'
import { Button } from '../../../components/Button.tsx'
import './PairingStep.css'

export interface PairingStepProps {
  readonly status: RemoteNotificationStatus
  readonly isBusy: boolean
  /**
   * Narrower than isBusy: while some other action runs the button is disabled but keeps its usual
   * words.
   */
  readonly isFinishing: boolean
  readonly onFinish: () => void
}

/** The user speaks to their bot, here or on the phone: whoever sends the letters gets the alerts. */
export function PairingStep({ status, isBusy, isFinishing, onFinish }: PairingStepProps) {
  return (
    <div className="settings-card__step">
      <p>
        Telegram opened @{status.botUsername}. Press Start in that private chat. If you have Telegram on your phone
        only, send <code className="pairing-step__code selectable">/start {status.pairingCode}</code> to @
        {status.botUsername} there. Then finish pairing. This pending token expires in ten minutes.
      </p>
      <Button tone="primary" disabled={isBusy} focusableWhenDisabled onClick={onFinish}>
        {isFinishing ? 'Checking…' : 'I sent /start — pair and send test'}
      </Button>
    </div>
  )
}
