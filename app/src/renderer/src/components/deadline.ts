import { addDays, dueDay, localDay, startOfDay } from '@tolvane/core/days.ts'
import { formatWhen } from './format-when.ts'
import { localFormat } from './local-format.ts'

const WEEK_DAYS = 7

const weekday = localFormat({ weekday: 'short' })
const dayOfMonth = localFormat({ month: 'short', day: 'numeric' })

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
 * A deadline as short as it can be told. A day alone has no time of day: "today", "Thu", from a week on "Sep 9". One that is
 * over says its date too: by its weekday it would be taken for one that is yet to come.
 */
export function formatDeadline(deadline: string, now: Date = new Date()): string {
  const [day, today, end] = [dueDay(deadline), localDay(now), deadlineEnd(deadline)]
  if (day === null || end === null) return formatWhen('', now)
  if (day < today) return dayOfMonth.format(end)
  if (day !== deadline) return formatWhen(deadline, now)
  if (day === today) return 'today'
  return (day < addDays(today, WEEK_DAYS) ? weekday : dayOfMonth).format(end)
}
