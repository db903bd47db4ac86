/*
 * Turns what a window sent into a calendar range, or refuses it with a sentence for the user. The
 * checks build on each other: only real days are compared.
 */
import { addDays } from '@tolvane/core/days.ts'
import { isRecord } from '@tolvane/core/stored-json.ts'
import type { CalendarRangeRequest } from '#shared/views/calendar.ts'
import { refuse } from './arguments.ts'

const MAX_DAYS = 62

/** The days that a window wants to see, or a refusal. */
export function validateCalendarRange(request: unknown): CalendarRangeRequest {
  if (!isRecord(request)) refuse('Calendar needs a start day and an end day.')
  const { startDay, endDay, includeCompleted } = request
  if (!isCalendarDay(startDay) || !isCalendarDay(endDay)) refuse('Calendar dates must use YYYY-MM-DD.')
  // Days of this form sort as text in order of date. From 2026-01-01 the last end allowed is
  // 2026-03-04.
  if (endDay <= startDay || endDay > addDays(startDay, MAX_DAYS)) {
    refuse(`Calendar ranges must cover between 1 and ${MAX_DAYS} days.`)
  }
  return { startDay, endDay, includeCompleted: includeCompleted === true }
}

function isCalendarDay(value: unknown): value is string {
  // The pattern comes first, so addDays gets nothing of another form.
  return typeof value === 'string' && /^\d{4}-\d\d-\d\d$/.test(value) && addDays(value, 0) === value // no February 30
}
