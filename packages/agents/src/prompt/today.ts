import { localDay } from '@tolvane/core/days.ts'

/** Models don't know the date, and "by Friday" means nothing without it. */
export function todayLine(now: Date): string {
  return `Today is ${now.toDateString()} (${localDay(now)}).`
}
