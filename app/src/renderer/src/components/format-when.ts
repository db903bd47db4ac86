const DAY_MS = 86_400_000

const clock = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
const weekday = new Intl.DateTimeFormat(undefined, { weekday: 'short' })
const dayOfMonth = new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric' })

/** A time as short as it can be told: "06:02" today, "Sun 21:14" within a week and for what is to come, else "Aug 14". */
export function formatWhen(iso: string, now: Date = new Date()): string {
  const time = new Date(iso)
  if (Number.isNaN(time.getTime())) return '—'
  if (time.toDateString() === now.toDateString()) return clock.format(time)
  const days = Math.floor((now.getTime() - time.getTime()) / DAY_MS)
  return days < 7 ? `${weekday.format(time)} ${clock.format(time)}` : dayOfMonth.format(time)
}
