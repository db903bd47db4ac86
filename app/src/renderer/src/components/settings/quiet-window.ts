import type { NotificationSettings } from '#shared/views/notifications.ts'

/** "20:00 to 06:00" */
export function quietWindow({ quietFrom, quietTo }: Pick<NotificationSettings, 'quietFrom' | 'quietTo'>): string {
  if (quietFrom === quietTo) return 'all day' // it ends a day later
  return `${wholeHour(quietFrom)} to ${wholeHour(quietTo)}`
}

/** "06:00" */
export function wholeHour(hour: number): string {
  return `${String(hour).padStart(2, '0')}:00`
}
