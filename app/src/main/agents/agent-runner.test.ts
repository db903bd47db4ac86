import { expect, test, vi } from 'vitest'
import { agentsApp, mails } from './testing/agents-app.ts'

test('each agent says in its own words what came of a press', async () => {
  const { tolvane, receive, route } = agentsApp()
  receive(...mails(3))
  const whole = { failed: 0, attempted: 3, untouched: 0, failures: [], limitReached: false }
  expect(await tolvane.runReviewer()).toMatchObject({ ...whole, reviewed: 3, held: 0 })
  expect(await tolvane.runSorter(2)).toMatchObject({ ...whole, attempted: 2, scanned: 2, routed: 0, unlabelled: 2 })
  expect(await tolvane.runTasker()).toMatchObject({ ...whole, scanned: 3, created: 3, declined: 0 })
  expect(await tolvane.runDrafter()).toMatchObject({ ...whole, scanned: 3, drafted: 3, skipped: 0 })
  const calls = route.requests.length
  expect(await tolvane.runChaser()).toMatchObject({ ...whole, attempted: 0, scanned: 0, nudged: 0, skipped: 0 })
  expect(await tolvane.runDrafter()).toMatchObject({ attempted: 0, scanned: 0 })
  expect(route.requests.length).toBe(calls) // an empty queue costs nothing
})

test('what keeps a pass from running is said, and costs no call', async () => {
  const { tolvane, services, receive, route } = agentsApp()
  receive('mail')
  const refused = { reviewed: 0, held: 0, failed: 0, costCents: null, durationMs: 0, limitReached: false }

  const first = tolvane.runReviewer()
  const second = await tolvane.runReviewer()
  expect(second).toEqual({ ...refused, error: 'A review is already running. It will pick this up.' })
  expect(await first).toMatchObject({ reviewed: 1 })

  services.agents.setEnabled('tasker', false)
  expect((await tolvane.runTasker()).error).toBe('The Tasker is turned off in the local store.')
  services.accounts.disableAllExcept(services.accounts.connect({ email: 'new@tolvane.example' }).id)
  expect((await tolvane.draftReply('mail')).error).toBe(
    'This mail belongs to a mailbox that is no longer connected. Connect that mailbox to answer it.',
  )
  services.accounts.disableAllExcept(services.accounts.connect({ email: 'me@tolvane.example' }).id)
  expect(await tolvane.agentFailureHistory()).toEqual([])

  route.report = { available: false, reason: 'Nobody is signed in.' }
  expect((await tolvane.runTasker()).error).toBe('Nobody is signed in.')
  route.report = { available: false }
  expect((await tolvane.draftReply('mail')).error).toBe('The anthropic-api route is unavailable.')
  route.available = () => Promise.reject(new Error('No such command'))
  expect((await tolvane.runSorter()).error).toBe('The provider connection could not be checked.')
  expect(route.requests).toHaveLength(1)
  const incidents = await tolvane.agentFailureHistory()
  expect(
    incidents.map(({ agent, category, mode, forceDraft, targetIds }) => [agent, category, mode, forceDraft, targetIds]),
  ).toEqual([
    ['sorter', 'provider_unavailable', 'queue', false, ['mail']],
    ['drafter', 'provider_unavailable', 'explicit', true, ['mail']],
    ['tasker', 'provider_unavailable', 'queue', false, ['mail']],
  ])
})

test('until the user’s own answers are here, only what somebody names is judged', async () => {
  const { tolvane, services, receive, route } = agentsApp()
  const { runner, session } = services
  receive(...mails(3))
  const isWhole = vi.spyOn(session, 'isWhole', 'get').mockReturnValue(false)
  const lacksOwnMail = vi.spyOn(session, 'lacksOwnMail', 'get').mockReturnValue(true)
  const called = vi.spyOn(session, 'callAgents')
  const toCome = expect.stringContaining('still coming in')
  for (const trigger of ['sync', 'startup', 'brief'] as const) {
    expect((await runner.run('reviewer', 25, { trigger })).outcome.error).toEqual(toCome)
  }
  expect(called).toHaveBeenCalledTimes(3) // they begin with the end of the sync
  expect(await tolvane.runReviewer()).toMatchObject({ reviewed: 0, error: toCome })
  expect(route.requests).toEqual([])
  expect(await tolvane.draftReply('mail 1')).toMatchObject({ drafted: 1 })

  lacksOwnMail.mockReturnValue(false) // the sync only looks for news, or there is no line
  expect(await tolvane.runReviewer()).toMatchObject({ reviewed: 3 })
  isWhole.mockReturnValue(true)
  expect((await runner.run('tasker', 24, { trigger: 'sync' })).outcome).toMatchObject({ reviewed: 3 })
})
