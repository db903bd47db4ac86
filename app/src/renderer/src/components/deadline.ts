import { addDays, dueDay, localDay, startOfDay } from '@tolvane/core/days.ts'
import { formatWhen } from './format-when.ts'
import { localFormat } from './local-format.ts'

const WEEK_DAYS = 7
const HALF_YEAR_DAYS = 182

const weekday = localFormat({ weekday: 'short' })
const dayOfMonth = localFormat({ month: 'short', day: 'numeric' })
const dayOfYear = localFormat({ month: 'short', day: 'numeric', year: 'numeric' })

/**
 * When a deadline is over. Models write deadlines down as they find them: a day alone lasts until its end, and "before 1
 * September" is none.
 */
export function deadlineEnd(deadline: string | null | undefined): Date | null {
  const day = dueDay(deadline ?? '')
  if (day === null) return null
  return deadline === day ? new Date(startOfDay(addDays(day, 1)).getTime() - 1) : new Date(deadline ?? '')
}

/**
 * A deadline as short as it can be told: "17:00", "Thu 17:00", "Sep 9". A day alone has no time of day: "today", "Thu". One that
 * is over must not be taken for one to come, nor the other way round: a weekday always means the next, and a date the nearest.
 */
export function formatDeadline(deadline: string, now: Date = new Date()): string {
  const [day, today, end] = [dueDay(deadline), localDay(now), deadlineEnd(deadline)]
  if (day === null || end === null) return formatWhen('', now)
  if (today <= day && day < addDays(today, WEEK_DAYS)) {
    if (day !== deadline) return formatWhen(deadline, now)
    return day === today ? 'today' : weekday.format(end)
  }
  const isNearest = addDays(today, -HALF_YEAR_DAYS) < day && day < addDays(today, HALF_YEAR_DAYS)
  return (isNearest ? dayOfMonth : dayOfYear).format(end)
}
