/*
 * Checks which calendar requests are refused, with which sentence, and what an accepted one looks
 * like.
 */
import { expect, test } from 'vitest'
import { validateCalendarRange } from './calendar-range.ts'

const NO_RECORD = 'Calendar needs a start day and an end day.'
const NO_DATES = 'Calendar dates must use YYYY-MM-DD.'
const NO_RANGE = 'Calendar ranges must cover between 1 and 62 days.'

// The rows follow the order of the checks: record, dates, range. 2026-02-29 has the right form,
// but that year has no such day. From January 1 to March 5 are 63 days, one too many.
test.each<[unknown, string]>([
  [undefined, NO_RECORD],
  [['2026-03-01', '2026-03-08'], NO_RECORD],
  [{}, NO_DATES],
  [{ startDay: '2026-02-29', endDay: '2026-03-08' }, NO_DATES],
  [{ startDay: '2026-03-01', endDay: '03/08/2026' }, NO_DATES],
  [{ startDay: '2026-03-01', endDay: '2026-03-01' }, NO_RANGE],
  [{ startDay: '2026-03-01', endDay: '2026-02-01' }, NO_RANGE],
  [{ startDay: '2026-01-01', endDay: '2026-03-05' }, NO_RANGE],
])('%j is refused', (request, sentence) => {
  expect(() => validateCalendarRange(request)).toThrow(sentence)
})

// July 26 to September 26 is exactly 62 days. The text 'true' doesn't count as asking for
// completed tasks.
test('62 days are a range, and completed tasks are left out unless asked for', () => {
  const days = { startDay: '2026-07-26', endDay: '2026-09-26' }
  expect(validateCalendarRange({ ...days, includeCompleted: true })).toEqual({ ...days, includeCompleted: true })
  expect(validateCalendarRange({ ...days, includeCompleted: 'true' })).toEqual({ ...days, includeCompleted: false })
})
