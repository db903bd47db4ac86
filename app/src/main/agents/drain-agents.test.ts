import { expect, test, vi } from 'vitest'
import { refileThread } from '../actions/thread-actions.ts'
import { drainAgents, drainInBackground, drainWaitingMail } from './drain-agents.ts'
import { agentsApp, mails } from './testing/agents-app.ts'

test('mail that comes while the Reviewer is busy is judged as soon as it is free', async () => {
  const { services, receive, route } = agentsApp()
  receive('mail 1')
  const answer = Promise.withResolvers<void>()
  route.next(answer.promise)
  const first = drainInBackground(services, 'sync')
  await expect.poll(() => route.requests).toHaveLength(1)

  receive('mail 1', 'mail 2') // the answer on the first is worthless now, so the drain that runs gets through nothing
  await Promise.all([drainInBackground(services, 'sync'), drainInBackground(services, 'sync')])
  answer.resolve()
  await first
  await expect.poll(() => services.triage.counts().all).toBe(2)
  await expect.poll(() => services.drafts.pendingCount()).toBe(0)
  expect(services.journal.recent(1000, 'reviewer')).toHaveLength(2)
})

test('an agent that is set to Manual begins no further pass', async () => {
  const { services, receive, route } = agentsApp()
  receive(...mails(60))
  const answer = Promise.withResolvers<void>()
  route.next(answer.promise)
  const drain = drainAgents(services, 'sync')
  await expect.poll(() => route.requests).toHaveLength(1)
  services.agents.setRunsAutomatically('reviewer', false)
  answer.resolve()
  await drain
  expect(services.triage.counts().all).toBe(25)
})

test('a drain that meets a long sync leaves alone what that brings', async () => {
  const { services, receive, route } = agentsApp()
  receive(...mails(60))
  const answer = Promise.withResolvers<void>()
  route.next(answer.promise)
  const drain = drainAgents(services, 'sync')
  await expect.poll(() => route.requests).toHaveLength(1)
  vi.spyOn(services.session, 'isWhole', 'get').mockReturnValue(false)
  const called = vi.spyOn(services.session, 'callAgents')
  answer.resolve()
  await drain
  expect(services.triage.counts().all).toBe(25)
  expect(called).toHaveBeenCalled() // with the end of the sync
})

test('safety mail is told of before a long drain has come to its end', async () => {
  const { services, receive, route, desktop } = agentsApp()
  const shown = () => desktop.notifications.shown.map(({ title }) => title)
  route.know('the list', { urgency_score: 95, confidence: 0.9, safety: false })
  route.know('mail 60.', { safety: true }) // the newest
  receive(...mails(60).map((subject) => `${subject}.`))
  const answer = Promise.withResolvers<void>()
  route.next(null, null, null, null, null, answer.promise)
  const drain = drainAgents(services, 'sync')
  await expect.poll(() => route.requests).toHaveLength(6)
  expect(shown()).toEqual(['Safety: mail 60.'])
  answer.resolve()
  await drain
  expect(shown()).toEqual(['Safety: mail 60.', '59 threads need you'])
})

test('the user hears once of what was judged before the application ended', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const app = agentsApp()
  const { services, receive, route, desktop } = app
  route.know('the list', { urgency_score: 95, confidence: 0.9, safety: true })
  receive(...mails(12))
  route.next(null, null, new Promise(() => {}))
  void drainInBackground(services, 'sync')
  await expect.poll(() => route.requests).toHaveLength(3)
  const [refiled = '', judged = ''] = mails(12).filter((threadId) => services.triage.current(threadId))
  refileThread({ ...services, agent: 'system' }, refiled, { category: 'needs_decision', reason: '' })
  expect(desktop.notifications.shown).toEqual([])

  const next = await app.restart()
  const told = vi.spyOn(next.services.remoteAlerts, 'queueReviewed')
  await drainWaitingMail(next.services, 'startup')
  expect(next.desktop.notifications.shown.map(({ title }) => title)).toEqual(['11 safety items need you'])
  expect(told.mock.calls[0]?.[0].find(({ threadId }) => threadId === judged)).toMatchObject({
    subject: judged,
    latestInboundSender: 'Ana Keller',
    urgencyScore: 95,
    messageRevision: expect.stringMatching(/^\d+:1:/),
    matchedNotificationRuleIds: [],
  })
  next.services.db.exec(`UPDATE action SET created_at = '2099-01-01'`) // the machine's clock was ahead
  const last = await next.restart()
  await drainWaitingMail(last.services, 'startup')
  expect(last.desktop.notifications.shown).toEqual([])
})
