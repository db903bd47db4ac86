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

test('days of the summer stay, though only the winter has the same time in both places', () => {
  process.env.TZ = 'America/Cancun'
  expect(dueDate('2026-07-05')).toBe('Jul 5')
  process.env.TZ = 'America/New_York'
  expect(dueDate('2026-07-05')).toBe('Jul 5')
})
