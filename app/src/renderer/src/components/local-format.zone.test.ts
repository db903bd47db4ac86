import { expect, test } from 'vitest'
import { dueDate } from '../tasks/due-label.ts'
import { formatWhen } from './format-when.ts'

test('after a flight times are those of the place', () => {
  process.env.TZ = 'Europe/Berlin'
  const now = new Date('2026-03-17T09:00:00Z')
  expect(formatWhen('2026-03-17T08:30:00Z', now)).toBe('09:30')
  process.env.TZ = 'Asia/Tokyo'
  expect(formatWhen('2026-03-17T08:30:00Z', now)).toBe('17:30')
})

test.each([
  ['America/Cancun', 'America/New_York', '2026-07-05', 'Jul 5'], // they have the same time in winter only
  ['Africa/Cairo', 'Europe/Athens', '2026-04-05', 'Apr 5'], // and these in winter and in summer
])('from %s to %s a day stays the same', (from, to, due, said) => {
  process.env.TZ = from
  expect(dueDate(due)).toBe(said)
  process.env.TZ = to
  expect(dueDate(due)).toBe(said)
})
