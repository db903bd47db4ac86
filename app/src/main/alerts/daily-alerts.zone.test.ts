import { FakeChatServices } from '@tolvane/testkit/chat/fake-chat-services.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { agentsApp } from '../agents/testing/agents-app.ts'

vi.stubEnv('TZ', 'Europe/Berlin')

const HOUR_MS = 60 * 60_000

/** The application with mail that needs the user, whose alerts go to Slack. */
async function appWithDigests(now: string) {
  const clock = new FakeClock(now)
  const chat = await FakeChatServices.start(clock)
  const app = agentsApp({ clock, fetch: chat.fetch })
  onTestFinished(() => chat.close())
  const { tolvane, services, desktop, receive } = app
  await tolvane.connectRemoteWebhook('slack', chat.slackWebhook)
  await tolvane.setNotifications({ remoteDigest: true, toastUrgent: false, remotePrivacy: 'generic' })
  receive('mail')
  await tolvane.runReviewer()
  const { briefJob, digestJob } = services
  briefJob.start()
  digestJob.start()
  const keys = services.db.prepare('SELECT event_key FROM remote_notification_outbox ORDER BY rowid').pluck()
  const isRunning = () => [briefJob, digestJob].some(({ nextRunAt }) => (nextRunAt ?? 0) < clock.now())
  const settled = async () => {
    if (isRunning()) await expect.poll(isRunning).toBe(false) // most looks find nothing to do
  }

  return {
    awake: (hours: number) => clock.advance(hours * HOUR_MS, settled),
    /** No timer runs meanwhile. */
    async asleepUntil(time: string): Promise<void> {
      clock.set(time)
      await clock.advance(60_000)
      await settled()
    },
    /** Such as "morning 2026-03-02", in the order in which they came. */
    remote: () => keys.all().flatMap((key) => /(morning|evening):(.*)/.exec(String(key))?.slice(1).join(' ') ?? []),
    onDesktop: () => desktop.notifications.shown.length,
  }
}

test.each([
  ['Europe/Berlin', '2026-03-28', '2026-03-29', '2026-03-30'],
  ['Europe/Berlin', '2026-10-24', '2026-10-25', '2026-10-26'],
  ['America/Santiago', '2026-04-04', '2026-04-05', '2026-04-06'],
  ['America/Santiago', '2026-09-05', '2026-09-06', '2026-09-07'], // the second has no midnight
])('in %s brief and digest come once a day, also when the clocks change after %s', async (zone, ...days) => {
  vi.stubEnv('TZ', zone)
  const { awake, remote, onDesktop } = await appWithDigests(`${days[0]}T05:00`)
  await awake(71)
  expect(remote()).toEqual(days.flatMap((day) => [`morning ${day}`, `evening ${day}`]))
  expect(onDesktop()).toBe(3)
})

test('a machine that slept tells on waking what it owes of that day, and the next digests are not used up', async () => {
  const { awake, asleepUntil, remote, onDesktop } = await appWithDigests('2026-03-02T12:00')
  await awake(4.5)
  await asleepUntil('2026-03-03T08:00') // "0 threads reviewed today" would be no digest of the day before
  expect([remote(), onDesktop()]).toEqual([['morning 2026-03-03'], 0])
  await awake(8)
  await asleepUntil('2026-03-03T19:00')
  expect([remote().slice(1), onDesktop()]).toEqual([['evening 2026-03-03'], 1])

  await asleepUntil('2026-03-05T03:00') // two mornings later, and before the third
  await awake(4)
  expect(remote().slice(2)).toEqual(['morning 2026-03-04', 'morning 2026-03-05'])
})
