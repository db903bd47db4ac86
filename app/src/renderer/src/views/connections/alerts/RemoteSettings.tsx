/*
 * Shows the settings for what goes to the connected service: alerts, scheduled digests and how
 * much of a mail a message reveals. It keeps no state, so a control follows the settings prop and
 * moves once the parent passes new ones. Alerts report through onPause, the other two as a patch
 * through onChange.
 */
import { BRIEF_TIME, clockText, DIGEST_TIME } from '#shared/daily-times.ts'
import type { NotificationSettings, RemoteNotificationPrivacy } from '#shared/views/notifications.ts'
import { dialogInput } from '../../../components/dialog/Field.tsx'
import { SettingRow } from '../../../components/settings/SettingRow.tsx'
import { Toggle } from '../../../components/settings/Toggle.tsx'
import './RemoteSettings.css'

export interface RemoteSettingsProps {
  readonly settings: NotificationSettings
  /**
   * The reverse of the toggle: switching alerts on calls this with false.
   */
  readonly onPause: (isPaused: boolean) => void
  /**
   * Gets just the field that changed, for example { remoteDigest: true }, so the other settings
   * are not sent along.
   */
  readonly onChange: (patch: Partial<NotificationSettings>) => void
}

/**
 * Pairs of the stored value and the words shown for it, in the order of the list. The type refuses
 * an unknown value but does not notice one that is left out.
 */
const PRIVACY: readonly (readonly [RemoteNotificationPrivacy, string])[] = [
  ['generic', 'Generic — no sender or subject'],
  ['sender_subject', 'Sender and subject'],
  ['full_context', 'Full context — add Reviewer explanation'],
]

/** What is sent to the connected service. */
export function RemoteSettings({ settings, onPause, onChange }: RemoteSettingsProps) {
  const { remoteAlerts, remoteDigest, remotePrivacy } = settings
  // A select gives its value as a plain string; the cast to the privacy type holds because the
  // options are built from PRIVACY alone.
  return (
    <div className="setting-list">
      <SettingRow title="Remote email alerts">
        <Toggle on={remoteAlerts} label="Remote email alerts" onChange={(isOn) => onPause(!isOn)} />
      </SettingRow>
      <SettingRow title={`Scheduled ${clockText(BRIEF_TIME)} and ${clockText(DIGEST_TIME)} digests`}>
        <Toggle
          on={remoteDigest}
          label="Remote scheduled digests"
          onChange={(isOn) => onChange({ remoteDigest: isOn })}
        />
      </SettingRow>
      <SettingRow title="Privacy in remote messages" last>
        <select
          className={`${dialogInput} remote-privacy`}
          aria-label="Privacy in remote messages"
          value={remotePrivacy}
          onChange={(event) => onChange({ remotePrivacy: event.target.value as RemoteNotificationPrivacy })}
        >
          {PRIVACY.map(([value, label]) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </select>
      </SettingRow>
    </div>
  )
}
