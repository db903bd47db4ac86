/*
 * Holds the state behind the phone and chat alerts card and hands it to the parts. Channel status
 * and rules are loaded apart from each other, while the settings belong to the parent and go back
 * to it through onSettingsChange. A change to the channel goes through follow, which takes the new
 * status and then reads the settings again; a change to the rules replaces just the rules. One
 * useAction serves both kinds, so its running name disables the buttons of all parts that look at
 * it.
 */
import type { NotificationSettings } from '#shared/views/notifications.ts'
import { Button } from '../../../components/Button.tsx'
import { ErrorNote } from '../../../components/notes/ErrorNote.tsx'
import { useAction } from '../../../hooks/use-action.ts'
import { useLoaded } from '../../../hooks/use-loaded.ts'
import { usePolling } from '../../../hooks/use-polling.ts'
import { useProblem } from '../../../hooks/use-problem.ts'
import { failureMessage } from '../../../ipc-error-message.ts'
import { SettingsCard } from '../parts/SettingsCard.tsx'
import { AlertRules } from './AlertRules.tsx'
import { ChannelStatus } from './ChannelStatus.tsx'
import { ConnectService } from './ConnectService.tsx'
import type { ChannelAction, ChannelChange } from './channel-action.ts'
import { RemoteSettings } from './RemoteSettings.tsx'
import { statusColor } from './remote-status.ts'

export interface RemoteNotificationsProps {
  readonly settings: NotificationSettings
  /** With all of them as they are stored now. */
  readonly onSettingsChange: (settings: NotificationSettings) => void
}

/**
 * Milliseconds between two readings of the channel status, so 15 seconds.
 */
const FOLLOW_MS = 15_000

/** The one place away from this machine where alerts arrive, what they may say there, and what the user wants to hear of. */
export function RemoteNotifications({ settings, onSettingsChange }: RemoteNotificationsProps) {
  const channel = useLoaded('channel', () => window.tolvane.remoteNotificationStatus())
  const rules = useLoaded('rules', () => window.tolvane.notificationRules())
  // False until the first status is there and while disconnected, which turns the polling off. A
  // pairing counts as something that can change.
  const canChange = channel.value !== undefined && channel.value.state !== 'disconnected'
  usePolling(canChange ? FOLLOW_MS : null, channel.reload) // alerts fail and arrive whenever mail comes in
  const { message, clear, attempt } = useProblem()
  const { running, run } = useAction<ChannelAction>()
  const isBusy = running !== null

  const follow = async (work: ChannelChange) => {
    const isDone = await attempt(async () => {
      // Taken before the settings are read, so the new status is already handed over if that
      // second call fails.
      channel.take(await work())
      onSettingsChange(await window.tolvane.notifications()) // it may have turned the alerts on or off
    })
    if (!isDone) channel.reload() // the connection may need the user now, or a pairing has expired
  }
  // Puts the work under a name, so the parts can disable their buttons and show which one runs.
  // The pause toggle calls follow directly and so leaves running as it is.
  const change = (action: ChannelAction, work: ChannelChange) => void run(action, () => follow(work))

  const unread = channel.message || rules.message
  // A failed action goes before a failed load, and just one of them is shown.
  const problem = message || (unread && failureMessage('Could not load phone and chat alerts', unread))
  const retry = () => {
    // An action's message would otherwise stay in front of whatever the reloads bring.
    clear()
    channel.reload()
    rules.reload()
  }
  // A pairing already may have a kind but cannot deliver yet, so kind 'telegram' with state
  // 'pairing' gives false. Before the first status the kind is undefined and the result is false
  // as well.
  const isConnected = channel.value?.kind !== undefined && channel.value.state !== 'pairing'
  // A problem with the same words as the status error is left out, because ChannelStatus already
  // shows it.
  return (
    <SettingsCard
      title="Phone and chat alerts"
      standing={isConnected ? statusColor(channel.value) : undefined}
      about="Bring your own Telegram bot, Discord webhook, or Slack webhook. TolvaneMail sends directly from this computer; there is no TolvaneMail notification server or subscription fee. Replies in those apps do not control or modify your email."
    >
      {problem && problem !== channel.value?.error && (
        <ErrorNote stays>
          {problem} <Button onClick={retry}>Retry loading alerts</Button>
        </ErrorNote>
      )}
      <ChannelStatus status={channel.value} isConnected={isConnected} running={running} onChange={change} />
      {isConnected && (
        <RemoteSettings
          settings={settings}
          onPause={(isPaused) => follow(() => window.tolvane.pauseRemoteNotification(isPaused))}
          onChange={(patch) => attempt(async () => onSettingsChange(await window.tolvane.setNotifications(patch)))}
        />
      )}
      <ConnectService status={channel.value} isConnected={isConnected} running={running} onChange={change} />
      <AlertRules
        rules={rules.value ?? []}
        isBusy={isBusy}
        onChange={(work) => void run('rule', () => attempt(async () => rules.take(await work())))}
      />
    </SettingsCard>
  )
}
