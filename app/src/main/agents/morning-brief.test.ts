import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { expect, test, vi } from 'vitest'
import { drainAgents } from './drain-agents.ts'
import { agentsApp, mails } from './testing/agents-app.ts'

const DAY_MS = 24 * 60 * 60 * 1000

test('each morning the agents catch up, and then the brief is written once', async () => {
  const clock = new FakeClock()
  const { tolvane, services, receive, route } = agentsApp({ clock })
  const { briefJob, journal, triage } = services
  const briefs = () => journal.recent(1000).filter(({ type }) => type === 'brief').length
  const nextMorning = async () => {
    const before = briefJob.nextRunAt
    await clock.advance(DAY_MS - 60 * 60_000)
    await expect.poll(() => clock.advance(60_000).then(() => briefJob.nextRunAt)).not.toEqual(before)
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

test('a brief that could not be written is tried again in the same morning', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const clock = new FakeClock()
  const { services, receive, route } = agentsApp({ clock })
  const { briefJob, journal } = services
  const briefs = () => journal.recent(1000).filter(({ type }) => type === 'brief').length
  receive('mail 1')
  await drainAgents(services, 'sync')
  briefJob.start()
  const dueAt = briefJob.nextRunAt?.getTime() ?? 0
  await clock.advance(dueAt - clock.now().getTime() - 60_000)
  route.next(new Error('The line broke.'), new Error('The line broke.'))
  await expect.poll(() => clock.advance(60_000).then(briefs)).toBe(1)
  expect(clock.now().getTime()).toBeLessThan(dueAt + 60 * 60_000)
})

test('the brief of a laptop that slept waits for the mail of the night', async () => {
  const clock = new FakeClock()
  const { services, receive } = agentsApp({ clock })
  const { briefJob, journal, runner, session } = services
  const briefs = () => journal.recent(1000).filter(({ type }) => type === 'brief').length
  const sync = { running: false, requiresReconnect: false, intervalMs: 120_000, lastSyncAt: clock.now().toISOString() }
  const syncState = vi.spyOn(session, 'syncState', 'get').mockImplementation(() => ({ ...sync }))
  const minutes = (count: number) => clock.advance(count * 60_000)
  const wake = async () => {
    clock.set(new Date((briefJob.nextRunAt?.getTime() ?? 0) + 60 * 60_000))
    receive(`mail of ${clock.now().toISOString()}`)
    await minutes(5)
  }
  briefJob.start()
  await wake()
  expect(briefs()).toBe(0)
  sync.lastSyncAt = clock.now().toISOString()
  const reviewing = vi.spyOn(runner, 'isRunning').mockReturnValue(true)
  await minutes(5)
  expect(briefs()).toBe(0)
  reviewing.mockRestore()
  await minutes(1)
  await expect.poll(briefs).toBe(1)

  await wake()
  await minutes(9)
  clock.set(new Date(clock.now().getTime() + 60 * 60_000)) // it sleeps once more
  await minutes(14)
  expect(briefs()).toBe(1)
  await minutes(2) // the sync fails for too long
  await expect.poll(briefs).toBe(2)

  sync.running = true // and has ten days to read
  await wake()
  const judging = vi.spyOn(runner, 'run')
  await minutes(30)
  expect(judging).not.toHaveBeenCalled()
  Object.assign(sync, { running: false, lastSyncAt: clock.now().toISOString() })
  await minutes(1)
  await expect.poll(briefs).toBe(3)

  sync.requiresReconnect = true
  await wake()
  await expect.poll(briefs).toBe(4)
  expect(syncState).toHaveBeenCalled()
})
