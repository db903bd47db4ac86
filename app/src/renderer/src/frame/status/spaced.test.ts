/*
 * Checks the pacing of spaced with faked timers, moving the clock by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { spaced } from './spaced.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('the first comes at once, the others in turns, and the last is never lost', () => {
  const act = vi.fn()
  const { ask } = spaced(act, 3000)
  ask()
  ask()
  ask()
  expect(act).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(3000)
  // The second and third ask fell into the pause and share one act.
  expect(act).toHaveBeenCalledTimes(2)
  vi.advanceTimersByTime(10_000)
  expect(act).toHaveBeenCalledTimes(2)
  ask()
  expect(act).toHaveBeenCalledTimes(3)
})

test('an act that makes somebody ask again never runs without a pause', () => {
  const { ask, end } = spaced(() => {
    acts++
    ask()
  }, 3000)
  let acts = 0
  ask()
  vi.advanceTimersByTime(8999)
  // Acts fall at 0, 3000 and 6000; the fourth would come at 9000, one millisecond later.
  expect(acts).toBe(3)
  end()
  vi.advanceTimersByTime(10_000)
  expect(acts).toBe(3)
})
