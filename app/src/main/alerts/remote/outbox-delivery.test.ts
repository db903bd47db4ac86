/*
 * Runs the app against a chat service that can be made to fail, and checks which alerts arrive,
 * how often they are tried and what the status card says. Each test connects a channel, sets a
 * fault or takes the desktop offline, reviews threads and then moves the clock by hand. The
 * requests run in real time while the waits follow that clock, so a test has to see a request
 * arrive before it advances past the request's limit. Two kinds of failure are kept apart: one
 * that concerns a single alert uses up its tries, and one that stops the whole channel doesn't.
 */
import type { Fault } from '@tolvane/testkit/loopback-service.ts'
import { expect, test, vi } from 'vitest'
import { alertApp, type ChatService, thread } from '../testing/alert-app.ts'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS

// The `retryAfter` of the 503 changes nothing, because that header is read for a 429 alone. The
// two faults in the body differ by the clock: a stalled answer ends at the time limit and is
// reported as timed out, while one cut off before it is unreadable.
test.each<[string, ChatService, Fault, string]>([
  ['is down', 'slack', { status: 503, retryAfter: '1' }, 'Slack is temporarily unavailable. Try again later.'],
  ['breaks off', 'discord', 'no answer', 'The notification service could not be reached. Try again.'],
  ['says nothing', 'discord', 'silence', 'The notification service timed out. Try again.'],
  ['stops in the body', 'telegram', 'answer stalls', 'The notification service timed out. Try again.'],
  ['is cut off in the body', 'telegram', 'answer cut off', 'Telegram returned an unreadable response. Try again.'],
])('an alert is tried three times when the service %s, and then the card says so', async (_, service, fault, error) => {
  const { tolvane, chat, clock, connect, review, settled, outbox, pass } = await alertApp()
  await connect(service)
  // Only POSTs are counted, since a service that gave no answer is also asked by HEAD whether it
  // is there.
  const messages = () => chat.requests.filter(({ method }) => method === 'POST').length
  const before = messages()
  const tried = async (times: number) => {
    await expect.poll(() => messages() - before, { interval: 1 }).toBe(times)
    // These two faults end only when the limit of ten seconds for a request runs out. The poll
    // above has to come first: the limit starts with the request, so an earlier advance would miss
    // it.
    if (fault === 'silence' || fault === 'answer stalls') await clock.advance(10_000)
    await settled()
  }
  chat.fault = ({ method }) => (method === 'POST' ? fault : null) // the service itself is there
  await review(thread('offer'))
  await tried(1)
  expect(await tolvane.remoteNotificationStatus()).toMatchObject({ state: 'connected', queuedCount: 1 })
  // The two advances pin the first wait to exactly one minute: a millisecond before its end there
  // is still one attempt. The second wait is five minutes, and after the third failure the alert
  // is given up.
  await clock.advance(MINUTE_MS - 1)
  expect(outbox().at(-1)).toMatchObject({ status: 'queued', attempts: 1 })
  await clock.advance(1)
  await tried(2)
  await clock.advance(5 * MINUTE_MS)
  await tried(3)
  expect(outbox().at(-1)).toMatchObject({ status: 'failed', attempts: 3 })
  expect(await tolvane.remoteNotificationStatus()).toMatchObject({ state: 'error', error, requiresAction: true })

  // An alert that gets through clears the error, though the failed one stays failed.
  chat.fault = () => null
  await review(thread('answer'))
  await pass(MINUTE_MS)
  expect(await tolvane.remoteNotificationStatus()).toMatchObject({ state: 'connected', requiresAction: false })
})

// A refusal is permanent, so the hour that passes, far longer than the waits of one and five
// minutes, brings no second attempt. The 302 belongs here because redirects aren't followed: it is
// an answer that isn't ok, and not one of the codes that mean a lost connection.
test.each<[ChatService, number, string]>([
  ['discord', 404, 'Discord no longer accepts this connection. Reconnect it in Connections.'],
  ['telegram', 403, 'Telegram no longer accepts this connection. Reconnect it in Connections.'],
  ['slack', 302, 'Slack rejected the alert. Check the connection and reconnect it.'],
])('%s is asked once when it refuses with %i', async (service, status, error) => {
  const { tolvane, chat, connect, review, outbox, pass } = await alertApp()
  await connect(service)
  chat.fault = () => ({ status })
  await review(thread('offer'))
  await pass(HOUR_MS)
  expect(outbox().at(-1)).toMatchObject({ status: 'failed', attempts: 1 })
  expect(await tolvane.remoteNotificationStatus()).toMatchObject({ state: 'error', error })
})

test('after an hour offline everything arrives once, however seldom the service takes a message', async () => {
  const { desktop, chat, connect, review, arrived, pass } = await alertApp()
  await connect('discord')
  const requests = chat.requests.length
  desktop.online = false
  // One thread is reviewed every 150 seconds, each in a review of its own, so that 24 separate
  // alerts wait and no summary takes their place.
  const threads = Array.from({ length: 24 }, (_, index) => thread(`mail-${index + 1}`))
  for (const next of threads) {
    await review(next)
    await pass(HOUR_MS / threads.length)
  }
  expect(chat.requests).toHaveLength(requests)

  desktop.online = true
  chat.restMs = 2000
  await pass(MINUTE_MS)
  await pass(2 * MINUTE_MS)
  const subjects = arrived().map((text) => /About \S+/.exec(text)?.[0])
  // Comparing the whole list proves the order as well as that none is missing or sent twice.
  expect(subjects).toEqual(threads.map(({ subject }) => subject))
})

test.each<[string, Fault, string]>([
  ['nobody answers', 'no answer', 'The notification service could not be reached. TolvaneMail will retry.'],
  ['everything is too much', { status: 429 }, 'Slack is rate limiting alerts. TolvaneMail will retry.'],
  [
    'everything is too much, but for no time',
    { status: 429, retryAfter: '0' },
    'Slack is rate limiting alerts. TolvaneMail will retry.',
  ],
])('a service where %s for hours costs no alert, and the card says so meanwhile', async (_, fault, error) => {
  const { tolvane, chat, connect, review, arrived, pass } = await alertApp()
  await connect('slack')
  const before = chat.requests.length
  // The fault holds for HEAD too, so with 'no answer' the service seems gone altogether and the
  // alerts keep their tries. A `retryAfter` of zero must not lead to asking without a pause.
  chat.fault = () => fault
  const status = () => tolvane.remoteNotificationStatus()
  for (const id of ['a', 'b']) await review(thread(id))
  await pass(9 * MINUTE_MS)
  // Nine minutes of trouble are not yet shown as an error. The hours after them are.
  expect(await status()).toMatchObject({ state: 'connected', queuedCount: 2 })
  await pass(3 * HOUR_MS)
  await review(thread('c'))
  await pass(MINUTE_MS)
  expect(await status()).toMatchObject({ state: 'error', error, requiresAction: true, queuedCount: 3 })
  // Some 190 minutes have passed, and a round takes at most two requests, a POST and perhaps a
  // HEAD. The bound of 390 therefore allows about one round a minute for the whole queue, not one
  // for each alert.
  expect(chat.requests.length - before).toBeLessThan(2 * 195) // however many alerts wait
  expect(await tolvane.pauseRemoteNotification(true)).toMatchObject({ state: 'paused', requiresAction: false })
  await tolvane.pauseRemoteNotification(false)

  chat.fault = () => null
  await pass(MINUTE_MS)
  expect(arrived().map((text) => /About \w/.exec(text)?.[0])).toEqual(['About a', 'About b', 'About c'])
  expect(await status()).toMatchObject({ state: 'connected', queuedCount: 0 })
})

test('a router that lets everything vanish costs an alert no try', async () => {
  const { chat, clock, connect, review, settled, outbox } = await alertApp()
  await connect('telegram')
  const before = chat.requests.length
  chat.fault = () => 'silence'
  await review(thread('offer'))
  // First the POST times out, then the HEAD that asks whether the service is there. As both stay
  // unanswered, the attempt isn't counted, unlike in the first test, where the HEAD gets its
  // answer.
  for (const asked of [1, 2]) {
    await expect.poll(() => chat.requests.length - before, { interval: 1 }).toBe(asked)
    await clock.advance(10_000)
  }
  await settled()
  expect(outbox().at(-1)).toMatchObject({ status: 'queued', attempts: 0 })
})

test('a service that asks for rest gets it', async () => {
  const { chat, clock, connect, review, settled, arrived, pass } = await alertApp()
  await connect('slack')
  const before = chat.requests.length
  // The service asks for 7200 seconds, two hours, which is cut to the longest wait of 30 minutes.
  chat.fault = () => ({ status: 429, retryAfter: '7200' })
  await review(thread('a'), thread('b'), thread('c'))
  await expect.poll(() => chat.requests.length - before).toBe(1)
  await settled()
  // The service would take messages again from here on, so it is the app's own waiting that keeps
  // the count at one. The new alert for `d` must not break that rest either.
  chat.fault = () => null
  await review(thread('d'))
  await settled()
  await clock.advance(30 * MINUTE_MS - 1001) // longer than half an hour nobody waits
  expect(chat.requests.length - before).toBe(1)
  await pass(MINUTE_MS)
  expect(arrived()).toHaveLength(4)
})

test('a channel that is replaced while a request is out loses its alerts, and the new one gets its own', async () => {
  const { tolvane, chat, clock, connect, review, outbox, arrived, pass } = await alertApp()
  await connect('telegram')
  const before = chat.requests.length
  // Only Telegram hangs, so the new Slack channel can work while the old request is still out.
  chat.fault = ({ host }) => (host === 'api.telegram.org' ? 'silence' : null)
  await review(thread('a'), thread('b'))
  await expect.poll(() => chat.requests.length - before).toBe(1)
  await tolvane.connectRemoteWebhook('slack', chat.slackWebhook)
  await review(thread('c'))
  // This brings the old request to its time limit after the channel was replaced. Its late failure
  // must neither bring `a` and `b` back nor hold up `c`.
  await clock.advance(10_000)
  await pass(MINUTE_MS)
  expect(arrived()).toEqual([expect.stringContaining('About c')])
  expect(outbox().map(({ status }) => status)).toEqual(['sent', 'cancelled', 'cancelled', 'sent', 'cancelled', 'sent'])
})

test('alerts that came back with an old store are not for the channel that is connected now', async () => {
  const { services, desktop, connect, review, outbox, arrived, pass } = await alertApp()
  await connect('slack')
  desktop.online = false
  await review(thread('old'))
  // The credential vanishes without a disconnect, so the old alert stays queued under the id of a
  // channel that no longer exists. The next connection has another id, by which the two are told
  // apart.
  services.secrets.clearRemoteNotificationCredential() // as a restore does
  await connect('discord')
  await review(thread('new'))
  desktop.online = true
  await pass(MINUTE_MS)
  expect(arrived()).toEqual([expect.stringContaining('About new')])
  expect(outbox().filter(({ status }) => status === 'cancelled')).toHaveLength(1)
})

test('a quit waits for no service, and the next start sends the alert that was under way, but no test', async () => {
  const errors = vi.spyOn(console, 'error')
  const { tolvane, chat, clock, connect, review, restart, arrived } = await alertApp()
  await connect('slack')
  const before = chat.requests.length
  chat.fault = () => 'silence'
  await review(thread('offer'))
  await clock.advance(1000)
  const test = tolvane.testRemoteNotification()
  // The expectation is attached before the restart, because the promise may reject during it and
  // would then count as an unhandled rejection.
  const refused = expect(test).rejects.toThrow()
  await expect.poll(() => chat.requests.length - before).toBe(2)
  // The clock stands still during the restart while both requests hang, so a quit that waited for
  // their time limit would never end. They fail only afterwards, and that must log no error.
  const { services } = await restart()
  await clock.advance(10_000)
  await refused
  expect(errors).not.toHaveBeenCalled()

  chat.fault = () => null
  await services.outboxDelivery.kick()
  expect(arrived()).toEqual([expect.stringContaining('About offer')])
})

test('a pause lasts, and a test alert gets through it past all that waits', async () => {
  const { tolvane, desktop, chat, clock, connect, review, arrived, pass } = await alertApp()
  await connect('telegram')
  desktop.online = false
  for (let count = 1; count <= 30; count++) await review(thread(`mail-${count}`))
  await tolvane.pauseRemoteNotification(true)
  await pass(HOUR_MS)
  desktop.online = true
  // The spy still calls the real method. No call in a whole hour means that a paused queue sets no
  // timer, even with 30 alerts waiting and the desktop online.
  const waits = vi.spyOn(clock, 'after')
  await clock.advance(HOUR_MS)
  expect(waits).not.toHaveBeenCalled() // nobody looks whether the pause is over

  const test = 'TolvaneMail test alert\n\nThe connection works. No email content was included in this test.'
  expect(await tolvane.testRemoteNotification()).toMatchObject({ state: 'paused', queuedCount: 30 })
  expect(arrived()).toEqual([test])
  await clock.advance(1000)
  chat.fault = () => 'no answer'
  const unreachable = 'The notification service could not be reached. Try again.'
  await expect(tolvane.testRemoteNotification()).rejects.toThrow(unreachable)
  // A failed test shows its error even during the pause, and takes nothing from the queue.
  expect(await tolvane.remoteNotificationStatus()).toMatchObject({
    state: 'error',
    error: unreachable,
    queuedCount: 30,
  })

  chat.fault = () => null
  expect(await tolvane.pauseRemoteNotification(false)).toMatchObject({ queuedCount: 30 })
  await pass(MINUTE_MS)
  // The 30 alerts that waited and the one test that succeeded.
  expect(arrived()).toHaveLength(31)
})

test('a full disk is looked at again after a minute, and costs no alert', async () => {
  const { services, desktop, clock, connect, review, arrived, pass } = await alertApp()
  await connect('slack')
  desktop.online = false
  await review(thread('offer'))
  // The trigger makes each update of an outbox row fail while reading and inserting still work.
  // The alert was queued before, so it is the record of its delivery that can't be written.
  services.db.exec(`
    CREATE TRIGGER full_disk BEFORE UPDATE ON remote_notification_outbox
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END
  `)
  desktop.online = true
  const waits = vi.spyOn(clock, 'after')
  await pass(10 * MINUTE_MS)
  // Ten minutes with fewer than 20 timers means that the failure leads to a look about once a
  // minute and not to a tight loop.
  expect(waits.mock.calls.length).toBeLessThan(20)
  services.db.exec('DROP TRIGGER full_disk')
  await pass(MINUTE_MS)
  // A single message shows that nothing was sent while its row couldn't be updated. Otherwise it
  // would have arrived once for each look.
  expect(arrived()).toHaveLength(1)
})

test('what was held up comes after quiet hours, and safety mail comes through them', async () => {
  const { chat, desktop, connect, review, settled, arrived, pass } = await alertApp('2026-03-02T19:30')
  await connect('slack', { quietHours: true, quietFrom: 20, quietTo: 6 })
  desktop.online = false
  await review(thread('offer'))
  await review(thread('leak', { safety: true }))
  // Four threads in one review become one summary. The next has a safety thread among its four,
  // which is enough to take the whole summary through quiet hours.
  await review(...['a', 'b', 'c', 'd'].map((id) => thread(id)))
  await review(...['e', 'f', 'g', 'smoke'].map((id) => thread(id, { safety: id === 'smoke' })))
  await pass(HOUR_MS)
  desktop.online = true
  await pass(MINUTE_MS)
  // The summary is recognised by `e`, since it names its first three threads and `smoke` is the
  // fourth.
  expect(arrived()).toEqual([expect.stringContaining('About leak'), expect.stringContaining('About e')]) // with the smoke

  const requests = chat.requests.length
  // It is about 20:31 now, so nine hours lead to 05:31, still quiet, and one more to 06:31, past
  // the end at six. What waited then comes in the order of its reviews.
  await pass(9 * HOUR_MS)
  expect(chat.requests).toHaveLength(requests)
  await pass(HOUR_MS)
  await settled()
  expect(arrived().slice(2)).toEqual([expect.stringContaining('About offer'), expect.stringContaining('About a')])
})
