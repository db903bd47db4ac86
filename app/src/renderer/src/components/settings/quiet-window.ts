import type { NotificationSettings } from '#shared/views/notifications.ts'

/** "20:00 to 06:00" */
export function quietWindow({ quietFrom, quietTo }: Pick<NotificationSettings, 'quietFrom' | 'quietTo'>): string {
  return `${hour(quietFrom)} to ${hour(quietTo)}`
}

function hour(value: number): string {
  return `${String(value).padStart(2, '0')}:00`
}
