/*
 * Checks with fake timers that systemClock holds back a delay longer than a timer can take.
 */
import { expect, test, vi } from 'vitest'
import { systemClock } from './clock.ts'

test('a delay of months, as a server may ask for, does not end at once', () => {
  vi.useFakeTimers()
  const action = vi.fn()
  const cancel = systemClock.after(2 ** 32, action)
  // 24 days, just short of the 24.8 days to which the delay of some 49.7 days is cut.
  vi.advanceTimersByTime(24 * 24 * 60 * 60 * 1000)
  expect(action).not.toHaveBeenCalled()
  cancel()
  vi.useRealTimers()
})
