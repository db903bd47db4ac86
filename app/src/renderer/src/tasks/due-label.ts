import { dueDay, localDay, startOfDay } from '@tolvane/core/days.ts'
import { localFormat } from '../components/local-format.ts'

export interface DueLabel {
  readonly label: string
  /** It is due today, or has been. */
  readonly urgent: boolean
}

const monthAndDay = localFormat({ month: 'short', day: 'numeric' })
const DAY_MS = 86_400_000

/** The day on which a task is or was due. What names no day is said as it was written. */
export function dueDate(due: string | null): string {
  const day = dueDay(due ?? '')
  return day === null ? due || '—' : monthAndDay.format(startOfDay(day))
}

/** How soon a task is due, or for how long it has been, in the words of a narrow column. */
export function dueLabel(due: string | null, now: Date = new Date()): DueLabel {
  const day = dueDay(due ?? '')
  const daysOver = day === null ? Number.NEGATIVE_INFINITY : daysBetween(day, localDay(now))
  if (daysOver === 0) return { label: 'today', urgent: true }
  if (daysOver > 0) return { label: `overdue ${daysOver}d`, urgent: true }
  return { label: dueDate(due), urgent: false }
}

/** Negative when the first is the later one. A text that is a day alone is read in UTC, where each has 24 hours. */
function daysBetween(from: string, to: string): number {
  return (Date.parse(to) - Date.parse(from)) / DAY_MS
}
