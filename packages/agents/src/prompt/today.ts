import { localDay } from '@tolvane/core/days.ts'

/** Models don't know the date, and "by Friday" means nothing without it. */
export function todayLine(now: Date): string {
  return `Today is ${now.toDateString()} (${localDay(now)}).`
}

/**
 * An instant by this machine's clock, as in "2026-03-04T16:30:00-08:00". From the day in it models work out "tomorrow", and
 * in UTC that is another one for half of the world's working day. What names no instant stays as it was written.
 */
export function onLocalClock(text: string): string {
  const time = new Date(/T.*([Zz]|[+-]\d\d:\d\d)$/.test(text) ? text : Number.NaN)
  if (Number.isNaN(time.getTime())) return text
  const aheadMinutes = -time.getTimezoneOffset()
  if (aheadMinutes === 0) return time.toISOString()
  const wall = new Date(time.getTime() + aheadMinutes * 60_000).toISOString().slice(0, 19)
  const [hours, minutes] = [Math.trunc(Math.abs(aheadMinutes) / 60), Math.abs(aheadMinutes) % 60]
  const offset = [hours, minutes].map((part) => String(part).padStart(2, '0')).join(':')
  return `${wall}${aheadMinutes < 0 ? '-' : '+'}${offset}`
}
