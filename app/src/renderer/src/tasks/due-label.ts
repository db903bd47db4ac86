import { dueDay, localDay, startOfDay } from '@tolvane/core/days.ts'

export interface DueLabel {
  readonly label: string
  /** It is due today, or has been. */
  readonly urgent: boolean
}

const monthAndDay = new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric' })
const DAY_MS = 86_400_000

/** The day on which a task is due, in the words of a narrow column. What names no day is said as it was written. */
export function dueLabel(due: string | null, now: Date = new Date()): DueLabel {
  if (!due) return { label: '—', urgent: false }
  const day = dueDay(due)
  if (day === null) return { label: due, urgent: false }
  const daysOver = daysBetween(day, localDay(now))
  if (daysOver === 0) return { label: 'today', urgent: true }
  if (daysOver > 0) return { label: `overdue ${daysOver}d`, urgent: true }
  return { label: monthAndDay.format(startOfDay(day)), urgent: false }
}

/** Negative when the first is the later one. A text that is a day alone is read in UTC, where each has 24 hours. */
function daysBetween(from: string, to: string): number {
  return (Date.parse(to) - Date.parse(from)) / DAY_MS
}
