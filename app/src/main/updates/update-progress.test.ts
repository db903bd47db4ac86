/*
 * Feeds made-up reports to the estimate of a download's remaining time, with the clock given as a
 * number, so that the smoothing, the restart of the measurement and the stall can be worked out by
 * hand.
 */
import { expect, test } from 'vitest'
import { UpdateProgress } from './update-progress.ts'

/** A report of a download of 100 bytes, at that many seconds after its start. */
function reporting() {
  const progress = new UpdateProgress(0)
  const report = (seconds: number, transferred: number, bytesPerSecond: number) =>
    progress.record({ percent: transferred, transferred, total: 100, bytesPerSecond }, seconds * 1000)
  return { progress, report }
}

test('the time left comes from several measurements, and one of them alone changes it little', () => {
  const { progress, report } = reporting()
  expect([report(1, 10, 10), report(2, 20, 10), report(3, 30, 10)]).toEqual([undefined, undefined, 7])
  // The smoothed rate is 0.75 × 10 + 0.25 × 100 = 32.5, and 60 bytes at that rate take 1.85
  // seconds, rounded up to 2. The new rate alone would give 1.
  expect(report(4, 40, 100)).toBe(2)
  expect(report(5, 1, 1)).toBeUndefined() // it has begun anew
  expect([progress.stalled(34_999), progress.stalled(35_000)]).toEqual([false, true])
  // The stall has thrown away the old samples. At 38 there are three new ones but only two seconds
  // between them, so the estimate waits until 39: 95 bytes at 1 per second.
  expect([report(36, 2, 1), report(37, 3, 1), report(38, 4, 1), report(39, 5, 1)]).toEqual([
    undefined,
    undefined,
    undefined,
    95,
  ])
})

test('a report without progress is none', () => {
  const { progress, report } = reporting()
  for (let seconds = 1; seconds <= 30; seconds++) expect(report(seconds, 0, 99)).toBeUndefined()
  expect(progress.stalled(30_000)).toBe(true)
})
