import { expect, test } from 'vitest'
import { formatSentAt } from './quoted-message.ts'

process.env.TZ = 'Asia/Kathmandu'

test('a quote’s date is in the machine’s own time zone, unless another one is named', () => {
  expect(formatSentAt('2026-03-01T06:15:00Z')).toBe('Sun, Mar 1, 2026 at 12:00 PM')
  expect(formatSentAt('2026-03-01T06:15:00Z', 'Nowhere/Atall')).toBe('Sun, Mar 1, 2026 at 12:00 PM')
  expect(formatSentAt('2026-03-01T06:15:00Z', 'UTC')).toBe('Sun, Mar 1, 2026 at 6:15 AM')
})
