import { dueDay } from '@tolvane/core/days.ts'
import { afterAll, describe, expect, test, vi } from 'vitest'

const zone = process.env.TZ
afterAll(() => {
  process.env.TZ = zone
})

/** The module asks for the zone once. */
const loadIn = (timeZone: string) => {
  process.env.TZ = timeZone
  vi.resetModules()
  return import('./calendar-model.ts')
}

/** Each with two days between which its clocks are changed. */
const ZONES = [
  ['America/New_York', '2026-03-07', '2026-03-09'],
  ['Europe/Berlin', '2026-10-24', '2026-10-26'],
  ['Pacific/Auckland', '2026-09-26', '2026-09-28'],
] as const

describe.each(ZONES)('in %s', (timeZone, before, after) => {
  test('a month is six whole weeks', async () => {
    const { calendarWindow } = await loadIn(timeZone)
    const august = calendarWindow('2026-08-24', 'month')
    expect(august).toMatchObject({ startDay: '2026-07-26', endDay: '2026-09-06' })
    expect([august.days.length, august.days[6], august.days.at(-1)]).toEqual([42, '2026-08-01', '2026-09-05'])
    expect(calendarWindow('2026-02-28', 'month')).toMatchObject({ startDay: '2026-02-01', endDay: '2026-03-15' })
    const { startDay, endDay, days } = calendarWindow('2027-01-01', 'week')
    expect([startDay, endDay, days.length]).toEqual(['2026-12-27', '2027-01-03', 7])
  })

  test('no day is left out or comes twice where the clocks change', async () => {
    const { calendarWindow, dayNumber } = await loadIn(timeZone)
    const numbers = calendarWindow(before, 'month').days.map(dayNumber)
    const follows = (number: string, next: string) => Number(next) === Number(number) + 1 || next === '1'
    expect(numbers.filter((number, place) => place > 0 && !follows(numbers[place - 1], number))).toEqual([])
  })

  test('a task moved to another day keeps its time of day, or has none as before', async () => {
    const { moveDueToDay, timeLabel } = await loadIn(timeZone)
    const [year, month, day] = before.split('-').map(Number)
    const due = new Date(year, month - 1, day, 15, 47, 23, 120).toISOString()
    const moved = moveDueToDay(due, after)
    expect(moved).toBe(new Date(year, month - 1, day + 2, 15, 47, 23, 120).toISOString())
    expect(dueDay(moved)).toBe(after)
    expect(timeLabel(moved)).toBe('03:47 PM')
    expect(timeLabel(moved)).toBe(timeLabel(due))
    for (const dayOrNone of [null, '', before, 'week 12', '2026-02-30']) {
      expect(moveDueToDay(dayOrNone, after)).toBe(after)
      expect(timeLabel(dayOrNone)).toBeNull()
    }
  })
})

test('steps lead from month to month and from week to week', async () => {
  const { shiftCalendarAnchor } = await loadIn('Europe/Berlin')
  expect(shiftCalendarAnchor('2027-01-31', 'month', 1)).toBe('2027-02-01')
  expect(shiftCalendarAnchor('2027-03-31', 'month', -1)).toBe('2027-02-01')
  expect(shiftCalendarAnchor('2026-12-05', 'month', 1)).toBe('2027-01-01')
  expect(shiftCalendarAnchor('2027-01-01', 'week', 1)).toBe('2027-01-08')
})

test('titles name the month, or the days of the week', async () => {
  const { calendarTitle } = await loadIn('Europe/Berlin')
  expect(calendarTitle('2026-08-24', 'month')).toBe('August 2026')
  expect(calendarTitle('2026-08-24', 'week')).toBe('Aug 23 – Aug 29, 2026')
  expect(calendarTitle('2027-01-01', 'week')).toBe('Dec 27, 2026 – Jan 2, 2027')
  expect(calendarTitle('soon', 'week')).toBe('Calendar')
})
