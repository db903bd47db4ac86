import { localFormat } from './local-format.ts'

const WEEK_MS = 7 * 86_400_000

const clock = localFormat({ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
const weekday = localFormat({ weekday: 'short' })
const dayOfMonth = localFormat({ month: 'short', day: 'numeric' })

/** A time as short as it can be told: "06:02" today, "Sun 21:14" within a week before or after, else "Aug 14". */
export function formatWhen(iso: string, now: Date = new Date()): string {
  const time = new Date(iso)
  if (Number.isNaN(time.getTime())) return '—'
  if (time.toDateString() === now.toDateString()) return clock.format(time)
  const inAWeek = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 7) // its weekday would be taken for today
  const isNear = time < inAWeek && now.getTime() - time.getTime() < WEEK_MS
  return isNear ? `${weekday.format(time)} ${clock.format(time)}` : dayOfMonth.format(time)
}
