import { setImmediate } from 'node:timers/promises'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { expect, test, vi } from 'vitest'
import { drainInBackground } from './drain-agents.ts'
import { judgeLater } from './judge-later.ts'
import { agentsApp } from './testing/agents-app.ts'

const failed = () => new Error('The line broke.')

test('mail that could not be judged waits for no other mail, and what fails for good costs little', async () => {
  const clock = new FakeClock()
  const { services, receive, route } = agentsApp({ clock })
  /** Each look and all that comes of it ends before the next minute. */
  const minutes = async (count: number) => {
    for (; count > 0; count--) {
      await clock.advance(60_000)
      for (let ticks = 0; ticks < 20 || services.runner.activity().length > 0; ticks++) await setImmediate()
    }
  }
  judgeLater(services, clock)
  receive('mail 1')
  route.next(failed(), failed())
  await drainInBackground(services, 'sync')
  expect(services.triage.counts().all).toBe(0)
  await minutes(6)
  expect(services.triage.counts().all).toBe(1)

  receive('mail 2')
  services.agents.setRunsAutomatically('sorter', false)
  route.next(...Array.from({ length: 100 }, failed))
  const before = route.requests.length
  await minutes(12 * 60)
  expect(route.requests.length - before).toBeGreaterThan(5)
  expect(route.requests.length - before).toBeLessThan(30)
})

test('while a sync still reads, the user’s own answers may be missing, so the agents wait for its end', async () => {
  const clock = new FakeClock()
  const { services, receive } = agentsApp({ clock })
  const state = vi.spyOn(services.session, 'isWhole', 'get').mockReturnValue(false)
  const look = async () => {
    await clock.advance(5 * 60_000)
    for (let ticks = 0; ticks < 20 || services.runner.activity().length > 0; ticks++) await setImmediate()
  }
  judgeLater(services, clock)
  receive('mail 1')
  await look()
  expect(services.triage.counts().all).toBe(0)
  state.mockRestore()
  await look()
  expect(services.triage.counts().all).toBe(1)
})
