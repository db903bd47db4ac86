import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { expect, test } from 'vitest'
import { agentsApp, mails } from './testing/agents-app.ts'

const DAY_MS = 24 * 60 * 60 * 1000

test('each morning the agents catch up, and then the brief is written once', async () => {
  const clock = new FakeClock()
  const { tolvane, services, receive, route } = agentsApp({ clock })
  const { briefJob, journal, triage } = services
  const briefs = () => journal.recent(1000).filter(({ type }) => type === 'brief').length
  const nextMorning = async () => {
    const before = briefJob.nextRunAt
    await clock.advance(DAY_MS)
    await expect.poll(() => briefJob.nextRunAt).not.toEqual(before)
  }
  briefJob.start()
  await nextMorning()
  expect(route.requests).toEqual([]) // there was nothing to tell

  receive(...mails(30))
  await nextMorning()
  expect(await tolvane.brief()).toMatchObject({ messagesRead: 30 })
  expect([triage.counts().all, briefs()]).toEqual([30, 1])

  route.report = { available: false }
  const calls = route.requests.length
  await nextMorning()
  expect([briefs(), route.requests.length]).toEqual([1, calls])
})
