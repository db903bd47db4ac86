/*
 * Leads the user through connecting Telegram, Discord or Slack. Telegram takes two actions, a
 * start with the bot token and a finish, and between them the status is 'pairing' and PairingStep
 * replaces the form. A webhook is tested and connected in one action. Each action is a function
 * given to onChange that resolves to a new status, and the status that comes back as a prop
 * decides which step is drawn next.
 */
import { useRef, useState } from 'react'
import type { RemoteNotificationKind } from '#shared/views/notifications.ts'
import { dialogInput, Field } from '../../../components/dialog/Field.tsx'
import { useKeptFocus } from '../../../hooks/use-kept-focus.ts'
import { Choice } from '../parts/Choice.tsx'
import type { ChannelProps } from './channel-action.ts'
import { PairingStep } from './PairingStep.tsx'
import { providerName } from './remote-status.ts'
import { SecretForm } from './SecretForm.tsx'
import './ConnectService.css'

/**
 * The order in which the choices appear.
 */
const SERVICES: readonly RemoteNotificationKind[] = ['telegram', 'discord', 'slack']

/** The way to a first connection, or to another one: the old one stays until the new one has been reached. */
export function ConnectService(props: ChannelProps) {
  const place = useRef<HTMLDivElement>(null)
  useKeptFocus(place) // the next press must not change a setting that a new connection brings
  return (
    <div ref={place}>
      <NextStep {...props} />
    </div>
  )
}

function NextStep({ status, isConnected, running, onChange }: ChannelProps) {
  const [service, setService] = useState<RemoteNotificationKind>('telegram')
  // Kept here and not in the form, so the token outlives the switch to PairingStep and is still
  // filled in if the pairing ends without a connection.
  const [token, setToken] = useState('')
  // Counts webhook connections, to force a new key on the details element when isConnected was
  // true before and stays true: "true 0" becomes "true 1".
  const [replaced, setReplaced] = useState(0)
  const isBusy = running !== null
  // Stands below the hooks, which have to run in both steps.
  if (status?.state === 'pairing') {
    const finish = async () => {
      // A failure throws here, so the token is not cleared.
      const connected = await window.tolvane.completeTelegramPairing()
      setToken('') // until then it is there for another try
      return connected
    }
    return (
      <PairingStep
        status={status}
        isBusy={isBusy}
        isFinishing={running === 'telegram-finish'}
        onFinish={() => onChange('telegram-finish', finish)}
      />
    )
  }
  // A changed key makes React build the details element anew, which resets whether it is open and
  // drops the state of the WebhookForm inside. The Telegram token lives outside it, which is why
  // finish clears it by hand.
  return (
    // Once a service is connected it folds up, and forgets the secret.
    <details key={`${isConnected} ${replaced}`} className="connect-service" open={!isConnected}>
      <summary>{isConnected ? 'Replace this connection' : 'Connect a service'}</summary>
      <fieldset className="connect-service__services">
        <legend className="screen-reader-only">Notification service</legend>
        {SERVICES.map((each) => (
          <Choice key={each} group="notification-service" isOn={each === service} onChange={() => setService(each)}>
            {providerName(each)}
          </Choice>
        ))}
      </fieldset>
      {service === 'telegram' ? (
        <SecretForm
          label="Private bot token from BotFather"
          secret={token}
          isBusy={isBusy}
          submit={running === 'telegram-start' ? 'Validating…' : 'Pair Telegram bot'}
          onType={setToken}
          onSubmit={() => onChange('telegram-start', () => window.tolvane.beginTelegramPairing(token))}
        />
      ) : (
        <WebhookForm
          key={service}
          service={service}
          running={running}
          onChange={onChange}
          onConnected={() => setReplaced((times) => times + 1)}
        />
      )}
      <p className="connect-service__secret">
        The secret is sealed by this operating-system account. It is never shown again, logged, or included in a
        portable backup. Restoring a backup requires reconnecting.
      </p>
    </details>
  )
}

interface WebhookFormProps extends Pick<ChannelProps, 'running' | 'onChange'> {
  /**
   * Telegram has its own two-step way, so the type keeps it out of the webhook call.
   */
  readonly service: Exclude<RemoteNotificationKind, 'telegram'>
  readonly onConnected: () => void
}

function WebhookForm({ service, running, onChange, onConnected }: WebhookFormProps) {
  // Held in this form so that it goes when the form does: on a switch from Discord to Slack,
  // through the key on the service, and after a connection, through the key on the details
  // element.
  const [address, setAddress] = useState('')
  const [label, setLabel] = useState('')
  const name = providerName(service)
  const connect = async () => {
    // If this fails, onConnected is not reached, so the form stays as it is with the address and
    // label still typed in.
    const status = await window.tolvane.connectRemoteWebhook(service, address, label)
    onConnected()
    return status
  }
  return (
    <SecretForm
      label={`Official ${name} incoming webhook URL`}
      secret={address}
      isBusy={running !== null}
      submit={running === 'webhook' ? 'Testing…' : `Test and connect ${name}`}
      onType={setAddress}
      onSubmit={() => onChange('webhook', connect)}
    >
      <Field label="Local destination label (optional)">
        <input
          className={dialogInput}
          maxLength={80}
          placeholder="For example: Private alerts"
          value={label}
          onChange={(event) => setLabel(event.target.value)}
        />
      </Field>
    </SecretForm>
  )
}
