import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { expect, test, vi } from 'vitest'
import { DailyJob, nextOccurrence } from './daily-job.ts'

vi.stubEnv('TZ', 'Europe/Berlin')

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS

function job(now: string) {
  const clock = new FakeClock(now)
  const runs: string[] = []
  const errors: unknown[] = []
  const day = {
    isOnline: true,
    run: async () => {},
  }
  const job = new DailyJob({
    hour: 6,
    minute: 15,
    clock,
    isReady: () => day.isOnline,
    run() {
      runs.push(clock.now().toString().slice(4, 21))
      return day.run()
    },
    onError: (error) => errors.push(error),
  })
  job.start()
  return { clock, runs, errors, day, job }
}

test.each([
  ['2026-03-01T05:00', 'Mar 01 2026 06:15'],
  ['2026-03-01T09:00', 'Mar 02 2026 06:15'],
  ['2026-03-01T06:15', 'Mar 02 2026 06:15'],
  ['2026-03-31T23:00', 'Apr 01 2026 06:15'],
  ['2026-03-28T12:00', 'Mar 29 2026 06:15'], // the clocks change at night
  ['2026-10-24T12:00', 'Oct 25 2026 06:15'],
])('after %s comes %s', (from, next) => {
  expect(nextOccurrence(new Date(from), 6, 15).toString().slice(4, 21)).toBe(next)
})

test.each([
  ['2026-03-28T04:00:00Z', ['Mar 28 2026 06:15', 'Mar 29 2026 06:15', 'Mar 30 2026 06:15']],
  ['2026-10-24T04:00:00Z', ['Oct 24 2026 06:15', 'Oct 25 2026 06:15', 'Oct 26 2026 06:15']],
])('from %s on it runs once a day by the clock on the wall, also when a run fails', async (from, mornings) => {
  const { clock, runs, errors, day } = job(from)
  day.run = () => Promise.reject(new Error('No route.'))
  await clock.advance(72 * HOUR_MS)
  expect(runs).toEqual(mornings)
  expect(errors).toHaveLength(3)
})

test('a machine that slept through the time runs it once on waking, as soon as it is online', async () => {
  const { clock, runs, day, job: brief } = job('2026-07-17T03:00:00Z')
  await clock.advance(30 * MINUTE_MS)
  clock.set('2026-07-19T09:00:00Z') // timers have stood still
  day.isOnline = false
  await clock.advance(5 * MINUTE_MS)
  expect(runs).toEqual([])
  day.isOnline = true
  await clock.advance(HOUR_MS)
  expect(runs).toEqual(['Jul 19 2026 11:06'])
  expect(brief.nextRunAt).toEqual(new Date('2026-07-20T06:15'))
})

test('a timer that fires early, because the clock was set back, starts nothing', async () => {
  const { clock, runs } = job('2026-07-17T04:00:00Z')
  await clock.advance(14.5 * MINUTE_MS)
  clock.set('2026-07-17T04:12:00Z')
  await clock.advance(2 * MINUTE_MS)
  expect(runs).toEqual([])
  await clock.advance(2 * HOUR_MS)
  expect(runs).toEqual(['Jul 17 2026 06:15'])
})

test('once stopped it never runs, even when that happens in a run', async () => {
  const { clock, runs, day, job: brief } = job('2026-07-17T03:00:00Z')
  day.run = async () => brief.stop()
  await clock.advance(72 * HOUR_MS)
  expect(runs).toHaveLength(1)
  expect(brief.nextRunAt).toBeNull()
})
