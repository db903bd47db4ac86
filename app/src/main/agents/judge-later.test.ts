import { setImmediate } from 'node:timers/promises'
import { ProviderError } from '@tolvane/providers/provider-errors.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { expect, test, vi } from 'vitest'
import { drainInBackground } from './drain-agents.ts'
import { judgeLater } from './judge-later.ts'
import { agentsApp, mails } from './testing/agents-app.ts'

const failed = () => new Error('The line broke.')

/** The looks have begun. */
function lookedAfterApp() {
  const clock = new FakeClock()
  const app = agentsApp({ clock })
  judgeLater(app.services, clock)
  return {
    ...app,
    /** Each look and all that comes of it ends before the next minute. */
    async minutes(count: number): Promise<void> {
      for (; count > 0; count--) {
        await clock.advance(60_000)
        for (let ticks = 0; ticks < 20 || app.services.runner.activity().length > 0; ticks++) await setImmediate()
      }
    },
  }
}

test('mail that could not be judged waits for no other mail, and what fails for good costs little', async () => {
  const { services, receive, route, minutes } = lookedAfterApp()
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

test('a draft whose call failed is written though no other mail comes', async () => {
  const { tolvane, services, receive, route, minutes } = lookedAfterApp()
  receive('mail 1')
  route.next(null, null, null, failed()) // judged, sorted and searched for tasks
  await drainInBackground(services, 'sync')
  expect(services.drafts.pendingCount()).toBe(1)
  await minutes(6)
  expect(services.drafts.pendingCount()).toBe(0)

  const [draft] = services.drafts.live()
  await tolvane.discardComposeDraft(draft?.id ?? '')
  await minutes(12 * 60)
  expect(services.drafts.pendingCount()).toBe(1) // another one comes with other mail
  receive('mail 2')
  await drainInBackground(services, 'sync')
  expect(services.drafts.live()).toHaveLength(2)
})

test('mail that the model refuses keeps no other unjudged, and is seldom asked about', async () => {
  const { services, receive, route, minutes } = lookedAfterApp()
  const complete = route.complete.bind(route)
  const asked = () => route.requests.filter(({ messages }) => JSON.stringify(messages).includes('poison')).length
  vi.spyOn(route, 'complete').mockImplementation(async (request) => {
    const answer = await complete(request)
    if (!JSON.stringify(request.messages).includes('poison')) return answer
    throw new ProviderError('anthropic-api', 'It exited 1.', { transient: false })
  })
  receive(...mails(30), ...mails(10).map((subject) => `poison in ${subject}`)) // the newest come first
  await drainInBackground(services, 'sync')
  expect(services.triage.counts().all).toBe(0)
  await minutes(6)
  expect(services.triage.counts().all).toBe(30)

  receive('mail 31')
  await drainInBackground(services, 'sync')
  expect(services.triage.counts().all).toBe(31) // at once
  await minutes(24 * 60)
  expect(asked()).toBeLessThan(150) // for ten mails, by two agents
})

test('while the model is down, no mail is taken for one that it refuses', async () => {
  const { services, receive, route, minutes } = lookedAfterApp()
  receive(...mails(3))
  route.next(...Array.from({ length: 10 }, failed))
  await drainInBackground(services, 'sync')
  await minutes(30)
  expect(services.triage.counts().all).toBe(3)
})

test('while a sync still reads, the user’s own answers may be missing, so the agents wait for its end', async () => {
  const { services, receive, minutes } = lookedAfterApp()
  const state = vi.spyOn(services.session, 'isWhole', 'get').mockReturnValue(false)
  const called = vi.spyOn(services.session, 'callAgents')
  receive('mail 1')
  await minutes(6)
  expect(services.triage.counts().all).toBe(0)
  expect(called).toHaveBeenCalled()
  state.mockRestore()
  await minutes(5)
  expect(services.triage.counts().all).toBe(1)
})
