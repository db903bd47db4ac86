import { ProviderError } from '@tolvane/providers/provider-errors.ts'
import { expect, test, vi } from 'vitest'
import { drainAgents } from '../agents/drain-agents.ts'
import { agentsApp, mails } from '../agents/testing/agents-app.ts'

/** The application with a model that finds every mail urgent. */
function urgentApp() {
  const app = agentsApp()
  app.route.know('the list', { urgency_score: 95, confidence: 0.9, safety: false })
  const { notifications } = app.desktop
  return { ...app, notifications, shown: () => notifications.shown.splice(0).map(({ title }) => title) }
}

test('a drain tells once of all that it went through, and a pass that the user began of its own', async () => {
  const { tolvane, services, receive, route, shown } = urgentApp()
  receive(...mails(60))
  await drainAgents(services, 'sync')
  expect(shown()).toEqual(['60 threads need you'])

  receive('offer')
  await tolvane.runReviewer()
  expect(shown()).toEqual(['offer'])

  receive('plan')
  route.next(new ProviderError('anthropic-api', 'No answer.', { transient: false }))
  await tolvane.runReviewer()
  expect(shown()).toEqual([])
  const [incident] = await tolvane.agentFailureHistory()
  expect(await tolvane.retryFailedItems(incident?.id ?? '')).toMatchObject({ completed: 1 })
  expect(shown()).toEqual(['plan'])
})

test('a thread that gets more mail during a drain is told of once, and what the user has dealt with not at all', async () => {
  const { services, receive, route, shown } = urgentApp()
  receive(...mails(26))
  const lastCall = Promise.withResolvers<void>()
  route.next(null, null, null, null, null, lastCall.promise)
  const drain = drainAgents(services, 'sync')
  await expect.poll(() => route.requests).toHaveLength(6)
  const judged = mails(26).filter((threadId) => services.triage.current(threadId))
  const [answered = '', closed = '', hidden = '', snoozed = ''] = judged
  receive(answered)
  services.triage.complete(closed)
  services.triage.hide(hidden, new Date().toISOString())
  services.triage.snooze(snoozed, '2099-01-01')
  lastCall.resolve()
  await drain
  expect(shown()).toEqual(['23 threads need you'])
})

test('no failure of an alert ends the agents’ work', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { services, receive, notifications } = urgentApp()
  vi.spyOn(notifications, 'show').mockImplementation(() => {
    throw new Error('The list of Ana is late.')
  })
  vi.spyOn(services.remoteAlerts, 'queueReviewed').mockRejectedValue(new Error('The list of Ana is late.'))
  receive('mail')
  await drainAgents(services, 'sync')
  expect(services.tasks.counts()).toMatchObject({ open: 1 })
  await expect
    .poll(() => errors.mock.calls.map(([said]) => said))
    .toEqual(['[notify] failed:', '[remote-notify] could not queue reviewed mail:'])
  expect(JSON.stringify(errors.mock.calls)).not.toContain('Ana')
})
