import { localDay } from '@tolvane/core/days.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { expect, test } from 'vitest'
import { DailyJob } from './daily-job.ts'

const HOUR_MS = 3_600_000

test.each([
  [
    'east by night',
    'Europe/Berlin',
    '2026-03-16T20:00:00Z',
    'Asia/Tokyo',
    ['Mar 17 09:0', 'Mar 18 06:15', 'Mar 19 06:15'],
  ],
  [
    'east by day',
    'Europe/Berlin',
    '2026-03-17T04:00:00Z',
    'Asia/Tokyo',
    ['Mar 17 06:15', 'Mar 18 06:15', 'Mar 19 06:15'],
  ],
  ['west', 'Asia/Tokyo', '2026-03-16T20:00:00Z', 'Europe/Berlin', ['Mar 17 06:15', 'Mar 18 06:15', 'Mar 19 06:15']],
])('who flies %s has one run a day, by the clock on the wall there', async (_, from, start, to, expected) => {
  process.env.TZ = from
  const clock = new FakeClock(start)
  const runs: string[] = []
  const days: string[] = []
  const job = new DailyJob({
    hour: 6,
    minute: 15,
    clock,
    async run(dueAt) {
      runs.push(clock.now().toString().slice(4, 10) + clock.now().toString().slice(15, 21))
      days.push(localDay(dueAt))
    },
    onError() {},
  })
  job.start()
  await clock.advance(4 * HOUR_MS)
  process.env.TZ = to
  await clock.advance(56 * HOUR_MS)
  job.stop()
  expect(runs).toEqual(expected.map((time) => expect.stringContaining(time)))
  expect(days).toEqual(['2026-03-17', '2026-03-18', '2026-03-19'])
})
