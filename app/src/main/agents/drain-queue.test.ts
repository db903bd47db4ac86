/*
 * Runs `drainQueue` on scripted passes and compares the reason it stopped, the summed counts and
 * the collected threads. The table cases share a fake queue, a plain number that falls by what a
 * pass reports as reviewed. Another case lets a pass throw after two good ones.
 */
import { expect, test } from 'vitest'
import { drainQueue } from './drain-queue.ts'
import type { PassOutcome, PassResult } from './pass-result.ts'

const SPENT = { reviewed: 3, limitReached: true }

/** Each pass takes out of the queue what it reports as reviewed. */
test.each<[string, number, Partial<PassOutcome>[], object]>([
  ['an empty queue', 0, [], { stop: 'clear', passes: 0, reviewed: 0 }],
  [
    'a queue that is worked off',
    50,
    [
      { reviewed: 23, held: 1, failed: 2 },
      { reviewed: 27, failed: 2 },
    ],
    { stop: 'clear', passes: 2, reviewed: 50, held: 1, failed: 4 },
  ],
  ['spent usage', 500, [{ reviewed: 25 }, SPENT], { stop: 'limit', passes: 2, reviewed: 28 }],
  [
    'a pass that says why it ended early',
    300,
    [{ ...SPENT, error: 'Busy.' }],
    { stop: 'blocked', passes: 1, error: 'Busy.' },
  ],
  ['a pass that gets through nothing', 300, [{ failed: 25 }], { stop: 'stalled', passes: 1, failed: 25 }],
  ['work without end', 5000, Array(9).fill({ reviewed: 25 }), { stop: 'exhausted', passes: 6, reviewed: 150 }],
])('%s', async (_, queued, outcomes, expected) => {
  let left = queued
  let running = 0
  const result = await drainQueue({
    next: () => Array.from({ length: Math.min(left, 25) }, String),
    async pass(ids): Promise<PassResult<string>> {
      // Would reach 2 if a pass began before the last one had returned.
      expect(++running).toBe(1)
      const ended = { reviewed: 0, held: 0, failed: 0, costCents: null, durationMs: 1, limitReached: false }
      // A script that has run out spreads undefined, which adds nothing, so such a pass reviews 0
      // and stalls the drain.
      const outcome = { ...ended, ...outcomes.shift() }
      // 50 less 23 leaves 27, and less 27 leaves 0, so the third call of `next` ends that case as
      // `clear`.
      left -= outcome.reviewed
      // Yields while `running` is still 1, which gives an overlapping pass its chance to show.
      await Promise.resolve()
      running--
      return { outcome, made: 0, threads: ids.slice(0, 2) }
    },
    maxPasses: 6,
  })
  expect(result).toMatchObject(expected)
  expect(result.threads).toHaveLength(2 * result.passes)
})

test('a pass that throws ends the drain and keeps what came before, and its message stays out of the log', async () => {
  const outcome = { reviewed: 25, held: 0, failed: 0, costCents: null, durationMs: 1, limitReached: false }
  let passes = 0
  const result = await drainQueue({
    next: () => ['a'],
    async pass() {
      // The third pass still counts, but adds nothing to the sums: 2 × 25 reviewed.
      if (++passes === 3) throw new Error('No room for “Dear Ana”.')
      return { outcome, made: 1, threads: ['a'] }
    },
  })
  expect(result).toMatchObject({ stop: 'blocked', passes: 3, reviewed: 50, made: 2, threads: ['a', 'a'] })
  expect(result.error).toMatch(/^Error\n/)
  expect(result.error).not.toContain('Ana')
})
