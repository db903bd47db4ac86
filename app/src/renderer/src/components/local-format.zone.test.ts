import { expect, test } from 'vitest'
import { formatWhen } from './format-when.ts'

test('after a flight times are those of the place', () => {
  process.env.TZ = 'Europe/Berlin'
  const now = new Date('2026-03-17T09:00:00Z')
  expect(formatWhen('2026-03-17T08:30:00Z', now)).toBe('09:30')
  process.env.TZ = 'Asia/Tokyo'
  expect(formatWhen('2026-03-17T08:30:00Z', now)).toBe('17:30')
})
