import { clockText, DIGEST_TIME } from '#shared/daily-times.ts'
import type { NotificationSettings } from '#shared/views/notifications.ts'
import { quietWindow } from '../../components/settings/quiet-window.ts'
import { SettingRow } from '../../components/settings/SettingRow.tsx'
import { Toggle } from '../../components/settings/Toggle.tsx'
import type { Attempt } from '../../hooks/use-problem.ts'
import { HourSelect } from './HourSelect.tsx'
import { Choice } from './parts/Choice.tsx'
import { SettingsCard } from './parts/SettingsCard.tsx'
import './NotificationsCard.css'

export interface NotificationsCardProps {
  readonly settings: NotificationSettings
  readonly attempt: Attempt
  /** With all of them as they are stored now. */
  readonly onSaved: (settings: NotificationSettings) => void
}

/** What this machine's desktop tells the user, and when. */
export function NotificationsCard({ settings, attempt, onSaved }: NotificationsCardProps) {
  const { urgentScore, quietHours, quietFrom, quietTo, safetyOverridesQuiet } = settings
  const save = (change: Partial<NotificationSettings>) =>
    void attempt(
      async () => onSaved(await window.tolvane.setNotifications(change)),
      'Could not save notification settings',
    )
  const exception = safetyOverridesQuiet
    ? 'safety mail still comes through'
    : 'nothing comes through, including safety mail'
  const rows = [
    {
      title: 'Desktop toast for urgent only',
      detail: `score ${urgentScore} or above, anything safety related, and anything held`,
      setting: 'toastUrgent',
    },
    {
      title: 'Desktop evening digest',
      detail: `${clockText(DIGEST_TIME)} · what is still waiting; the morning Brief remains in the app`,
      setting: 'eveningDigest',
    },
    { title: 'Tray badge count', detail: 'counts items awaiting you, not unread mail', setting: 'trayBadge' },
    { title: 'Quiet hours', detail: `${quietWindow(settings)} · ${exception}`, setting: 'quietHours' },
  ] as const
  return (
    <SettingsCard title="Notifications">
      <div className="setting-list">
        {rows.map(({ title, detail, setting }) => (
          <SettingRow key={setting} title={title} detail={detail} last={setting === 'quietHours'}>
            <Toggle on={settings[setting]} label={title} onChange={(on) => save({ [setting]: on })} />
          </SettingRow>
        ))}
      </div>
      {quietHours && (
        <div className="quiet-hours">
          <HourSelect label="From" hour={quietFrom} onChange={(hour) => save({ quietFrom: hour })} />
          <HourSelect label="to" hour={quietTo} onChange={(hour) => save({ quietTo: hour })} />
          <Choice
            title="The reason quiet hours is safe to turn on. Off means a safety incident waits until morning."
            isOn={safetyOverridesQuiet}
            onChange={(isOn) => save({ safetyOverridesQuiet: isOn })}
          >
            Let safety mail through
          </Choice>
        </div>
      )}
    </SettingsCard>
  )
}
