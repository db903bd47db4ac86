/*
 * Pins the wording of time left and of download figures, above all at the edges: unknown numbers,
 * zero, and the steps between units.
 */
import { expect, test } from 'vitest'
import { downloadDetails, downloadEstimate } from './update-words.ts'

test.each([
  [undefined, ''],
  [Number.NaN, ''],
  [0, ''],
  [8, 'About 10 seconds left'],
  [29, 'About 30 seconds left'],
  [55, 'About 60 seconds left'],
  [60, 'About 1 minute left'],
  [90, 'About 2 minutes left'],
  [3590, 'More than an hour left'],
])('%s seconds read "%s"', (seconds, words) => {
  expect(downloadEstimate(seconds)).toBe(words)
})

// The second row has more transferred than total, so the amount is capped, and its stall drops the
// rate.
test.each([
  [{ transferred: 42_400_000, total: 100_000_000, bytesPerSecond: 2_000_000 }, '42.4 MB of 100.0 MB · 2.0 MB/s'],
  [{ transferred: 900_000, total: 800_000, bytesPerSecond: 1, stalled: true }, '800 KB of 800 KB'],
  [{ transferred: Number.NaN, total: Number.POSITIVE_INFINITY, bytesPerSecond: -1 }, ''],
])('%j reads "%s"', (measured, words) => {
  expect(downloadDetails({ percent: 42, ...measured })).toBe(words)
})
