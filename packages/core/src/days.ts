/**
 * A day is the `YYYY-MM-DD` of the calendar on the user's wall. Days are worked out from year, month and day: read as
 * an instant, that text means midnight in UTC, which is the day before in half of the world.
 */

/** The day that it is, or was, on this machine. */
export function localDay(instant: Date): string {
  return calendarDay(instant.getFullYear(), instant.getMonth(), instant.getDate())
}

export function addDays(day: string, days: number): string {
  const [year, month, date] = parts(day)
  return calendarDay(year, month, date + days)
}

/** The Monday on or before the day. */
export function mondayOf(day: string): string {
  const [year, month, date] = parts(day)
  const weekday = new Date(Date.UTC(year, month, date)).getUTCDay()
  return addDays(day, -((weekday + 6) % 7))
}

export function weekStartOf(instant: Date): string {
  return mondayOf(localDay(instant))
}

/** The first instant of the day on this machine. */
export function startOfDay(day: string): Date {
  return new Date(...parts(day))
}

/**
 * The day of a due date or deadline. People and models write either a day, which is taken as it stands, or a date with
 * a time, which is local unless it names its offset. Null: the text says no day, or one that there is not.
 */
export function dueDay(due: string): string | null {
  const day = due.slice(0, 10)
  if (!/^\d{4}-\d\d-\d\d$/.test(day) || addDays(day, 0) !== day) return null
  if (due === day) return day
  if (!/^\d{4}-\d\d-\d\d[T ]\d\d:\d\d(:\d\d(\.\d+)?)?([Zz]|[+-]\d\d:\d\d)?$/.test(due)) return null
  const instant = new Date(due)
  return Number.isNaN(instant.getTime()) ? null : localDay(instant)
}

/** The day to name for a due date, or '' for none. Models also write what names no day: of that, as much as a day has. */
export function dueText(dueAt: string | null): string {
  return dueDay(dueAt ?? '') ?? dueAt?.slice(0, 10) ?? ''
}

/**
 * What queries make of a text that `dueDay` takes: of a day alone, of a time with its offset, and of a local one. SQLite's
 * date functions also read "now", and "2026" as a day some 6,700 years ago, so nothing else may reach them.
 */
function ofDueSql(column: string, what: { readonly day: string; readonly instant: string; readonly local: string }) {
  return `
  CASE
    WHEN ${column} NOT GLOB '[0-9][0-9][0-9][0-9]-[0-9][0-9]-[0-9][0-9]*' THEN NULL
    WHEN date(substr(${column}, 1, 10)) IS NOT substr(${column}, 1, 10) THEN NULL
    WHEN length(${column}) = 10 THEN ${what.day}
    WHEN substr(${column}, 11) GLOB '*[Zz]' OR substr(${column}, 11) GLOB '*[-+][0-9][0-9]:[0-9][0-9]' THEN ${what.instant}
    ELSE ${what.local}
  END`
}

/** `dueDay` of the column `due_at`, for queries: a list, its count and the week must agree about every task. */
export const DUE_DAY_SQL = ofDueSql('due_at', {
  day: 'due_at',
  instant: `date(due_at, 'localtime')`,
  local: 'date(due_at)',
})

/** When the deadline in the column `deadline_at` is over, to sort by. A day alone lasts until its end. */
export const DEADLINE_END_SQL = ofDueSql('deadline_at', {
  day: `julianday(deadline_at, '+1 day', 'utc')`,
  instant: 'julianday(deadline_at)',
  local: `julianday(deadline_at, 'utc')`,
})

/** Year, month from 0, and day, as `Date` takes them. */
function parts(day: string): [number, number, number] {
  const [year, month, date] = day.split('-').map(Number)
  return [year, month - 1, date]
}

/** Takes days and months beyond their end, as `Date` does. */
function calendarDay(year: number, month: number, date: number): string {
  return new Date(Date.UTC(year, month, date)).toISOString().slice(0, 10)
}
