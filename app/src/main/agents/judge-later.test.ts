import { setImmediate } from 'node:timers/promises'
import { LimitExhaustedError, ProviderError } from '@tolvane/providers/provider-errors.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { expect, test, vi } from 'vitest'
import { drainInBackground } from './drain-agents.ts'
import { judgeLater } from './judge-later.ts'
import { agentsApp, mails } from './testing/agents-app.ts'

const failed = () => new Error('The line broke.')

type Services = ReturnType<typeof agentsApp>['services']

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

test('what the model leaves out of its answers is not asked about with each new mail, and again before the evening', async () => {
  const { services, receive, route, minutes } = lookedAfterApp()
  for (const agent of ['sorter', 'tasker', 'drafter'] as const) services.agents.setRunsAutomatically(agent, false)
  const isPoison = (part: unknown) => JSON.stringify(part).includes('poison')
  const complete = route.complete.bind(route)
  const model = vi.spyOn(route, 'complete').mockImplementation(async (request) => {
    const { value, ...answer } = await complete(request)
    const { classifications } = value as { classifications?: unknown[] }
    if (classifications)
      return { ...answer, value: { classifications: classifications.filter((one) => !isPoison(one)) } }
    if (isPoison(request.messages)) throw new ProviderError('anthropic-api', 'It gave no answer.', { transient: true })
    return { ...answer, value }
  })
  const asked = () => route.requests.filter(({ messages }) => isPoison(messages)).length
  receive('poison', 'mail 1')
  await drainInBackground(services, 'sync')
  const first = asked()
  for (const subject of mails(9).slice(1)) {
    receive(subject)
    await drainInBackground(services, 'sync')
  }
  expect([services.triage.counts().all, asked()]).toEqual([9, first])

  for (let hour = 0; hour < 6; hour++) {
    receive(`mail of hour ${hour}`)
    await drainInBackground(services, 'sync')
    await minutes(60)
  }
  model.mockRestore()
  await minutes(6 * 60)
  expect(services.triage.counts().all).toBe(16)
})

test('while the model is down, no mail is taken for one that it refuses', async () => {
  const { services, receive, route, minutes } = lookedAfterApp()
  receive(...mails(3))
  route.next(...Array.from({ length: 10 }, failed))
  await drainInBackground(services, 'sync')
  await minutes(30)
  expect(services.triage.counts().all).toBe(3)
})

test('a line that is lost among refusals makes no refusal of other mail', async () => {
  const { services, receive, route, minutes } = lookedAfterApp()
  services.agents.setRunsAutomatically('sorter', false)
  let hasLine = true
  const complete = route.complete.bind(route)
  vi.spyOn(route, 'complete').mockImplementation(async (request) => {
    const prompt = JSON.stringify(request.messages)
    if (!hasLine || prompt.includes('poison'))
      throw new ProviderError('anthropic-api', 'It exited 1.', { transient: false })
    const answer = await complete(request)
    hasLine = prompt.includes('mail') // the model has just shown that it answers
    return answer
  })
  receive(...mails(3), 'poison') // the newest comes first
  await minutes(5)
  expect([hasLine, services.triage.counts().all]).toEqual([false, 0])
  vi.mocked(route.complete).mockImplementation(complete)
  await minutes(5)
  expect(services.triage.counts().all).toBe(3)
})

test('nor does one that is lost while the last mail of a drain is asked about', async () => {
  const { services, receive, route, minutes } = lookedAfterApp()
  const complete = route.complete.bind(route)
  const lost = new ProviderError('anthropic-api', 'It gave no answer.', { transient: true })
  vi.spyOn(route, 'complete').mockRejectedValue(lost).mockImplementationOnce(complete)
  receive(...mails(6)) // five go into the first call
  await drainInBackground(services, 'sync')
  expect(services.triage.counts().all).toBe(5)
  vi.mocked(route.complete).mockImplementation(complete)
  await minutes(5)
  expect(services.triage.counts().all).toBe(6)
})

test('spent usage keeps no mail waiting for long once there is some again', async () => {
  const { services, receive, route, minutes } = lookedAfterApp()
  const spent = vi.spyOn(route, 'complete').mockRejectedValue(new LimitExhaustedError('anthropic-api', 'usage limit'))
  receive('mail 1')
  await minutes(5 * 60)
  spent.mockRestore()
  await minutes(15)
  expect(services.triage.counts().all).toBe(1)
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

test.each<[string, (services: Services) => { mockRestore(): void }]>([
  ['takes no writes', ({ runner }) => vi.spyOn(runner, 'run').mockRejectedValue(new Error('The disk is full.'))],
  ['can’t be read', ({ db }) => vi.spyOn(db, 'prepare').mockThrow(new Error('disk I/O error'))],
])('a store that %s for a while ends no looks', async (_, breaks) => {
  const { services, receive, minutes } = lookedAfterApp()
  receive(...mails(2))
  const broken = breaks(services)
  await minutes(6)
  expect(broken).toHaveBeenCalled()
  broken.mockRestore()
  await minutes(6)
  expect(services.triage.counts().all).toBe(2)
})
