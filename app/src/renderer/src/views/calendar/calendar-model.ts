import { addDays, dueDay, localDay, startOfDay } from '@tolvane/core/days.ts'
import type { CalendarEntryView } from '#shared/views/calendar.ts'
import type { ViewPrefs } from '#shared/views/preferences.ts'
import type { LocalDay } from '#shared/views/values.ts'
import { localFormat } from '../../components/local-format.ts'

export type CalendarMode = ViewPrefs['calendarMode']

/** The days on screen, in whole weeks. */
export interface CalendarWindow {
  readonly startDay: LocalDay
  /** The first day after it. */
  readonly endDay: LocalDay
  readonly days: readonly LocalDay[]
}

const WEEK_DAYS = 7
const MONTH_DAYS = 6 * WEEK_DAYS // enough for every month, and so each is as high as the others

const monthAndYear = localFormat({ month: 'long', year: 'numeric' })
const monthAndDay = localFormat({ month: 'short', day: 'numeric' })
const wholeDate = localFormat({ month: 'short', day: 'numeric', year: 'numeric' })
const shortWeekday = localFormat({ weekday: 'short' })
const longWeekday = localFormat({ weekday: 'long' })
const clockTime = localFormat({ hour: '2-digit', minute: '2-digit' })

/** The day's noon on this machine, which no change of the clocks brings to another day. Null: there is no such day. */
export function parseCalendarDay(text: string): Date | null {
  if (dueDay(text) !== text) return null
  const noon = startOfDay(text)
  noon.setHours(12)
  return noon
}

/** The one on or before the day. */
export function sundayOf(day: LocalDay): LocalDay {
  const noon = parseCalendarDay(day)
  return noon ? addDays(day, -noon.getDay()) : day
}

/** Around the anchor: any day of the month or week that is shown. */
export function calendarWindow(anchor: LocalDay, mode: CalendarMode): CalendarWindow {
  const day = parseCalendarDay(anchor) ? anchor : localDay(new Date())
  const startDay = sundayOf(mode === 'week' ? day : firstOfMonth(day))
  const length = mode === 'week' ? WEEK_DAYS : MONTH_DAYS
  return {
    startDay,
    endDay: addDays(startDay, length),
    days: Array.from({ length }, (_, place) => addDays(startDay, place)),
  }
}

/** The anchor of the month or week before or after. */
export function shiftCalendarAnchor(anchor: LocalDay, mode: CalendarMode, direction: 1 | -1): LocalDay {
  const noon = parseCalendarDay(anchor)
  if (!noon) return localDay(new Date())
  if (mode === 'week') return addDays(anchor, WEEK_DAYS * direction)
  return localDay(new Date(noon.getFullYear(), noon.getMonth() + direction, 1, 12))
}

export function calendarTitle(anchor: LocalDay, mode: CalendarMode): string {
  const noon = parseCalendarDay(anchor)
  if (!noon) return 'Calendar'
  if (mode === 'month') return monthAndYear.format(noon)
  const sunday = startOfDay(sundayOf(anchor))
  const saturday = startOfDay(addDays(sundayOf(anchor), WEEK_DAYS - 1))
  const [from, to] = [sunday.getFullYear(), saturday.getFullYear()]
  const start = from === to ? monthAndDay.format(sunday) : `${monthAndDay.format(sunday)}, ${from}`
  return `${start} – ${monthAndDay.format(saturday)}, ${to}`
}

export function dayNumber(day: LocalDay): string {
  return String(parseCalendarDay(day)?.getDate() ?? '')
}

export function weekdayLabel(day: LocalDay, long = false): string {
  const noon = parseCalendarDay(day)
  return noon ? (long ? longWeekday : shortWeekday).format(noon) : ''
}

/** "Aug 24, 2026" */
export function formatDay(day: LocalDay): string {
  const noon = parseCalendarDay(day)
  return noon ? wholeDate.format(noon) : day
}

/** Of any year: the days on screen lie close together. */
export function sameMonth(day: LocalDay, anchor: LocalDay): boolean {
  const months = [day, anchor].map((each) => parseCalendarDay(each)?.getMonth())
  return months[0] !== undefined && months[0] === months[1]
}

/** The time of day of what is due at one, else null. */
export function timeLabel(due: string | null): string | null {
  const instant = instantOf(due)
  return instant && clockTime.format(instant)
}

export function entriesOn(entries: readonly CalendarEntryView[], day: LocalDay): readonly CalendarEntryView[] {
  return entries.filter((entry) => entry.day === day)
}

/** What is due at a time of day stays so, on the clock on the wall. */
export function moveDueToDay(due: string | null, day: LocalDay): string {
  const instant = instantOf(due)
  const noon = parseCalendarDay(day)
  if (!instant || !noon) return day
  const moved = new Date(instant)
  moved.setFullYear(noon.getFullYear(), noon.getMonth(), noon.getDate())
  return moved.toISOString()
}

function instantOf(due: string | null): Date | null {
  const day = dueDay(due ?? '')
  return due === null || day === null || day === due ? null : new Date(due)
}

function firstOfMonth(day: LocalDay): LocalDay {
  return `${day.slice(0, 8)}01`
}
