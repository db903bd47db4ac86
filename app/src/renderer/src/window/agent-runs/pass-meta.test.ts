import { expect, test } from 'vitest'
import { passMeta } from './pass-meta.ts'

const quick = { costCents: null, durationMs: 7300, failed: 0, limitReached: false }

test.each([
  [quick, ' · 7.3s'],
  [{ ...quick, durationMs: 350 }, ' · 0.4s'],
  [{ ...quick, costCents: 0 }, ' · 0.00¢ · 7.3s'],
  [
    { costCents: 11.5, durationMs: 21_400, failed: 1, limitReached: true },
    ', 1 failed · 11.50¢ · 21.4s · stopped early: the subscription has no usage left right now, the rest resumes later',
  ],
])('what %j reads', (meta, text) => {
  expect(passMeta(meta)).toBe(text)
})
