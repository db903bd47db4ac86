import { expect, test } from 'vitest'
import { formatWhen } from './format-when.ts'

const now = new Date(2026, 7, 17, 12, 30) // a Monday
const onDay = (day: number, hour = 0, minute = 0) => new Date(2026, 7, day, hour, minute)
const weekday = (day: number) => onDay(day).toLocaleDateString(undefined, { weekday: 'short' })
const date = (day: number) => onDay(day).toLocaleDateString(undefined, { month: 'short', day: 'numeric' })

test.each([
  ['today', onDay(17, 6, 2), '06:02'],
  ['just after midnight', onDay(17, 0, 5), '00:05'],
  ['yesterday', onDay(16, 21, 14), `${weekday(16)} 21:14`],
  ['almost a week ago', onDay(10, 13, 30), `${weekday(10)} 13:30`],
  ['a week ago', onDay(10, 12, 30), date(10)],
  ['in six days', onDay(23, 9), `${weekday(23)} 09:00`],
  ['in three weeks', onDay(38, 9), date(38)], // "Mon 09:00" would be taken for the next Monday
])('%s', (_, time, label) => {
  expect(formatWhen(time.toISOString(), now)).toBe(label)
})

test('what is no time', () => {
  expect(formatWhen('', now)).toBe('—')
})
