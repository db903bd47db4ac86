import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { expect, test } from 'vitest'
import { LiveRuns, STALE_MS } from './live-runs.ts'

test('the latest change comes first, and a subject stays until another is named', async () => {
  const clock = new FakeClock()
  const live = new LiveRuns(clock)
  const drafter = live.begin('drafter', 'you')
  await clock.advance(50)
  live.begin('tasker', 'sync').phase('thinking')
  await clock.advance(50)
  drafter.advance({ phase: 'saving', done: 3, total: 24, subject: 'Invoice' })
  drafter.advance({ phase: 'finished', done: 3, total: 24, subject: null })
  expect(live.active()).toEqual([
    {
      agent: 'drafter',
      trigger: 'you',
      phase: 'finished',
      done: 3,
      total: 24,
      subject: 'Invoice',
      startedAt: '2026-03-02T09:00:00.000Z',
      changedAt: '2026-03-02T09:00:00.100Z',
    },
    expect.objectContaining({ agent: 'tasker', trigger: 'sync', phase: 'thinking', total: 0, subject: null }),
  ])
})

test('a run that ends late doesn’t end the next one, and one that died is forgotten', async () => {
  const clock = new FakeClock()
  const live = new LiveRuns(clock)
  const first = live.begin('drafter', 'sync')
  const second = live.begin('drafter', 'you')
  first.end()
  await clock.advance(STALE_MS - 1)
  expect(live.active()).toMatchObject([{ trigger: 'you' }])
  second.phase('thinking')
  await clock.advance(STALE_MS - 1)
  expect(live.active()).toHaveLength(1)
  await clock.advance(1)
  expect(live.active()).toEqual([])
})
