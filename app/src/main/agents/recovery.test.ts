import path from 'node:path'
import {
  LimitExhaustedError,
  ProviderError,
  SchemaViolationError,
  SignedOutError,
} from '@tolvane/providers/provider-errors.ts'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { CHANNEL } from '#shared/channels.ts'
import { startApp } from '../start.ts'
import { drainAgents } from './drain-agents.ts'
import { agentsApp, mails } from './testing/agents-app.ts'

const SPENT = new LimitExhaustedError('anthropic-api', 'usage limit')
const TIMED_OUT = new ProviderError('anthropic-api', 'No answer about the list in time.', { transient: true })
const SIGNED_OUT = new SignedOutError('anthropic-api', 'Who sent the list?', { transient: false })
const NONSENSE = new SchemaViolationError('anthropic-api')

function appWithMail(count: number) {
  const app = agentsApp()
  const { mail, triage, tasks } = app.services
  app.receive(...mails(count))
  return {
    ...app,
    /** As after a sync that brought mail. */
    drain: () => drainAgents(app.services, 'sync'),
    openIncidents: async () => (await app.tolvane.agentFailureHistory()).filter(({ resolvedAt }) => !resolvedAt),
    /** What the user sees of the agents' work. */
    work: () => ({ unread: mail.unclassifiedCount(), judged: triage.counts().all, tasks: tasks.counts().open }),
  }
}

test('a route that is signed out for a day leaves one incident for each agent, and new mail takes up the rest', async () => {
  const { services, route, receive, drain, openIncidents, work } = appWithMail(30)
  route.next(SIGNED_OUT)
  await services.runner.run('reviewer', 25, { trigger: 'sync' })
  route.report = { available: false, reason: 'Nobody is signed in.' }
  for (const later of ['at ten', 'at noon', 'at five']) {
    receive(later)
    await drain()
  }
  expect(route.requests).toHaveLength(1)
  const summary = (await openIncidents()).map(({ agent, category, occurrences }) => [agent, category, occurrences])
  expect(summary).toEqual([
    ['sorter', 'provider_unavailable', 3],
    ['reviewer', 'provider_unavailable', 4],
  ])

  route.report = { available: true }
  receive('next morning')
  await drain()
  expect(work()).toEqual({ unread: 0, judged: 34, tasks: 34 })
  expect(await openIncidents()).toEqual([])
})

test.each([
  ['runs out of usage in the second pass', [null, null, null, null, null, SPENT], 'quota', 25],
  ['is signed out in the middle of a pass', [null, SIGNED_OUT], 'provider_unavailable', 5],
  ['gives no answer, and none again', [null, TIMED_OUT, TIMED_OUT], 'provider_exit', 5],
  ['answers nonsense, and again', [NONSENSE, NONSENSE], 'malformed_output', 0],
] as const)('a route that %s keeps what was done, and a retry does the rest', async (_, turns, category, done) => {
  const errors = vi.spyOn(console, 'error')
  const { tolvane, route, services, openIncidents, work, drain } = appWithMail(30)
  services.agents.setRunsAutomatically('sorter', false)
  services.agents.setRunsAutomatically('tasker', false)
  services.agents.setRunsAutomatically('drafter', false)
  route.next(...turns)
  await drain()
  expect(work()).toMatchObject({ judged: done, unread: 30 - done })
  expect(route.requests).toHaveLength(turns.length)
  expect(JSON.stringify(errors.mock.calls)).not.toContain('the list')

  const [incident] = await openIncidents()
  expect(incident).toMatchObject({ agent: 'reviewer', category, trigger: 'background' })
  const outstanding = incident?.targetIds.length ?? 0
  route.next(SIGNED_OUT)
  expect(await tolvane.retryFailedItems(incident?.id ?? '')).toEqual({
    completed: 0,
    failed: 0,
    untouched: outstanding,
    error: 'The provider request failed. The affected items remain pending.',
  })
  expect(await tolvane.retryFailedItems(incident?.id ?? '')).toEqual({
    completed: outstanding,
    failed: 0,
    untouched: 0,
  })
  expect(work()).toMatchObject({ judged: done + outstanding })
  await drain()
  expect(work()).toMatchObject({ judged: 30, unread: 0 })
  expect(await openIncidents()).toEqual([])
})

test('a process that ends in a pass loses the calls that were out, and nothing is done twice', async () => {
  const app = appWithMail(12)
  const errors = vi.spyOn(console, 'error')
  const answer = Promise.withResolvers<void>()
  app.route.next(null, answer.promise)
  const pass = app.tolvane.runReviewer()
  await expect.poll(() => app.route.requests.length).toBe(2)
  const next = await app.restart()
  answer.resolve()
  expect(await pass).toMatchObject({ reviewed: 5 })
  expect(errors).not.toHaveBeenCalled()

  const { mail, triage, tasks } = next.services
  expect([triage.counts().all, mail.unclassifiedCount()]).toEqual([5, 7])
  await drainAgents(next.services, 'startup')
  expect([triage.counts().all, tasks.counts().open, next.services.journal.recent(1000, 'reviewer').length]).toEqual([
    12, 12, 12,
  ])
})

test('while a model thinks, windows see who is at work, and other agents go on', async () => {
  const { tolvane, route, receive } = agentsApp()
  receive(...mails(6))
  await tolvane.runReviewer()
  const answer = Promise.withResolvers<void>()
  route.next(answer.promise)
  const drafting = tolvane.runDrafter()
  await expect.poll(() => route.requests.length).toBe(3)
  expect(await tolvane.agentActivity()).toMatchObject([
    { agent: 'drafter', trigger: 'you', phase: 'thinking', done: 0, total: 6, subject: 'mail 6' },
  ])
  expect(await tolvane.runTasker()).toMatchObject({ created: 6 })
  answer.resolve()
  expect(await drafting).toMatchObject({ drafted: 6 })
  expect(await tolvane.agentActivity()).toEqual([])
})

test('the next start takes up what was left, once its window is there', async () => {
  const { route, desktop } = appWithMail(3)
  await desktop.lifecycle.quit()
  const folder = path.dirname(desktop.path('userData'))
  const next = Object.assign(new FakeDesktop(folder), { secrets: desktop.secrets })
  onTestFinished(() => next.lifecycle.quit())
  await startApp({ ...fakeOutside(next), adapters: { 'codex-cli': route } })
  const judged = () => next.windows.all()[0]?.ask(CHANNEL.triageCounts, [])
  await expect.poll(judged).toMatchObject({ needs_reply: 3 })
})
