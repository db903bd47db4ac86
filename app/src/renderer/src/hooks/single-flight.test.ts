import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { singleFlight } from './single-flight.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  ['done', () => Promise.resolve()],
  ['failed', () => Promise.reject(new Error('offline'))],
])('the next work begins 500 ms after the last one is %s', async (_, work) => {
  const run = singleFlight(500)
  const next = vi.fn(async () => {})
  expect(run(work)).toBe(true)
  expect(run(next)).toBe(false)
  await vi.advanceTimersByTimeAsync(499)
  expect(run(next)).toBe(false)
  expect(next).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(run(next)).toBe(true)
})

test('work that can’t even begin is told, and blocks nothing for long', async () => {
  const run = singleFlight(500)
  const broken = () => {
    throw new Error('no bridge')
  }
  expect(() => run(broken)).toThrow('no bridge')
  expect(run(async () => {})).toBe(false)
  await vi.advanceTimersByTimeAsync(500)
  expect(run(async () => {})).toBe(true)
})
