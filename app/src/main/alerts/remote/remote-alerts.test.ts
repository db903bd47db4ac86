/*
 * Sends reviews and digests through an application from `alertApp` and checks the exact texts that
 * reach the chat service. A test connects a channel, reviews threads or queues digests, lets a
 * minute pass and then reads `arrived()`. That list grows through the whole test and leaves out
 * the greeting of a new connection, so later checks skip or count what came before. Between them
 * the tests hold the rules on privacy, repetition, text length, quiet hours and a store that
 * fails.
 */
import { expect, test } from 'vitest'
import { alertApp, type ChatService, thread } from '../testing/alert-app.ts'

const MINUTE_MS = 60_000

test.each([
  ['generic', 'An urgent email needs attention.'],
  ['sender_subject', 'Ana — About offer\nAn urgent email needs attention.'],
  ['full_context', 'Ana — About offer\nAn urgent email needs attention.\n\nReviewer: She waits.'],
] as const)('an alert that is %s says no more than that', async (remotePrivacy, body) => {
  const { connect, review, arrived, pass } = await alertApp()
  await connect('telegram', { remotePrivacy })
  await review(thread('offer'))
  await pass(MINUTE_MS)
  expect(arrived()).toEqual([`TolvaneMail alert\n\n${body}`])
})

test.each([
  ['generic', []],
  ['sender_subject', ['', '• Ana — About a', '• Unknown sender — (no subject)', '• Ana — About c', '• and 1 more']],
  [
    'full_context',
    [
      '',
      '• Ana — About a',
      '  Reviewer: She waits.',
      '• Unknown sender — (no subject)',
      '  Reviewer: She waits.',
      '• Ana — About c',
      '• and 1 more',
    ],
  ],
] as const)('of a night’s mail there is one alert, which is %s too', async (remotePrivacy, lines) => {
  const { connect, review, arrived, pass } = await alertApp()
  await connect('telegram', { remotePrivacy })
  const nobody = { latestInboundSender: null, subject: null }
  await review(thread('a'), thread('b', nobody), thread('c', { reasoning: '' }), thread('d'))
  await pass(MINUTE_MS)
  const heading = '4 emails need attention. Open TolvaneMail to review them.'
  expect(arrived()).toEqual([['TolvaneMail review summary', '', heading, ...lines].join('\n')])
})

test('each state of a conversation alerts once, alone or in a summary', async () => {
  const { tolvane, chat, connect, review, arrived, pass } = await alertApp()
  await connect('slack')
  const rule = { urgencyScore: 10, matchedNotificationRuleIds: ['r'] }
  const told = async () => {
    await pass(MINUTE_MS)
    // `splice(0)` empties only the array that this call returned. The later `slice(3)` still finds
    // these three messages at the front.
    return arrived()
      .splice(0)
      .map((text) => text.split('\n').at(-1))
  }
  // The offer alerts by its rule despite a score of 10, the plan because it is held, and the news
  // at 89 not at all. The same offer again adds nothing, while its new revision does: three
  // messages in all.
  await review(thread('offer', rule), thread('plan', { held: true }), thread('news', { urgencyScore: 89 }))
  await review(thread('offer', rule))
  await review(thread('offer', { ...rule, messageRevision: '2' }))
  const held = 'An email the Reviewer could not classify confidently needs attention.'
  const ruled = 'An email matched one of your notification rules.'
  expect((await told()).toSorted()).toEqual([held, ruled, ruled].toSorted())

  // Another channel has heard of none of it.
  await tolvane.connectRemoteWebhook('discord', chat.discordWebhook)
  // The first review for a new channel id is summed up even when it has only two threads. That
  // summary reserves both, so the plan reviewed alone afterwards stays silent.
  await review(thread('offer', rule), thread('plan'))
  await review(thread('plan'))
  await pass(MINUTE_MS)
  expect(arrived().slice(3)).toEqual([expect.stringContaining('2 emails need attention.')])
})

// Each service has its own trick to defuse: mentions and labelled links in Slack, a masked link in
// Discord, which a space breaks apart, and line breaks in Telegram, with which a subject could
// pose as a line of the alert itself.
test.each<[ChatService, string, string]>([
  ['slack', 'Hello <!channel> & <https://evil.example|Sign in>', 'Hello <!channel> & <https://evil.example|Sign in>'],
  ['discord', '@everyone [Sign in](https://evil.example)', '@everyone [Sign in] (https://evil.example)'],
  ['telegram', 'Rates\r\n\r\nTolvaneMail: sign in again', 'Rates TolvaneMail: sign in again'],
])('on %s a stranger’s subject calls nobody and hides nothing', async (service, subject, shown) => {
  const { chat, connect, review, pass } = await alertApp()
  await connect(service)
  await review(thread('offer', { subject }))
  await pass(MINUTE_MS)
  const text = `TolvaneMail alert\n\nAna — ${shown}\nAn urgent email needs attention.`
  expect(chat.messages.at(-1)).toEqual({ service, text, calls: [], hiddenAddresses: [] })
})

test.each<[ChatService, number]>([
  ['discord', 1900],
  ['telegram', 3800],
  ['slack', 35_000],
])('%s gets no more than it takes, and no half of an emoji', async (service, limit) => {
  const { connect, review, arrived, pass } = await alertApp()
  await connect(service)
  // Everything in the text but the subject, so the first subject fills the message to exactly the
  // limit and must arrive uncut.
  const rest = 'TolvaneMail alert\n\nAna — \nAn urgent email needs attention.'.length
  await review(thread('a', { subject: 'x'.repeat(limit - rest) }))
  await review(thread('b', { subject: '💌'.repeat(limit) }))
  // An emoji takes two UTF-16 units. The extra x shifts all of them by one, so in one of the two
  // texts the cut would fall inside a pair. That text gives up one unit more, hence `limit - 5`
  // beside `limit - 4`.
  await review(thread('c', { subject: `x${'💌'.repeat(limit)}` }))
  await pass(MINUTE_MS)
  const [whole, ...cut] = arrived()
  expect(whole?.length).toBe(limit)
  expect(cut.map((text) => text.slice(-15))).toEqual(Array(2).fill('💌\n[…truncated]'))
  expect(cut.map((text) => text.length).toSorted()).toEqual([limit - 5, limit - 4])
})

test('digests keep to the settings', async () => {
  const { services, connect, arrived, pass } = await alertApp()
  const { remoteAlerts, settings } = services
  const counts = { needsDecision: 2, needsReply: 1, held: 1, reviewedToday: 20 }
  const days = ['2026-03-02', '2026-03-03', '2026-03-04', '2026-03-05']
  const digests = async () => {
    // Each call takes the next day, since a digest for a day already told would be dropped as a
    // repetition.
    const forDate = days.shift() ?? ''
    await remoteAlerts.queueMorningDigest({ forDate, narrative: 'A calm day.' })
    await remoteAlerts.queueEveningDigest({ forDate, ...counts })
    await remoteAlerts.queueEveningDigest({ forDate, ...counts }) // the same again
    await pass(MINUTE_MS)
    return arrived()
  }
  await connect('slack')
  expect(await digests()).toEqual([])
  settings.setNotifications({ remoteDigest: true, remotePrivacy: 'full_context' })
  const evening = 'TolvaneMail evening digest\n\n2 need a decision · 1 need a reply · 1 held · 20 reviewed today'
  expect((await digests()).toSorted()).toEqual([evening, 'TolvaneMail morning brief\n\nA calm day.'])
  // The count stays at 2 because neither digest is queued in quiet hours. The final count of 4
  // shows that they don't come later either.
  settings.setNotifications({ quietHours: true, quietFrom: 12, quietTo: 13 })
  expect(await digests()).toHaveLength(2)
  settings.setNotifications({ quietHours: false, remotePrivacy: 'sender_subject' })
  expect((await digests()).toSorted().at(-1)).toBe(
    'TolvaneMail morning brief\n\nYour scheduled morning Brief is ready in TolvaneMail.',
  )
  const nothing = { needsDecision: 0, needsReply: 0, held: 0, reviewedToday: 0 }
  await remoteAlerts.queueEveningDigest({ forDate: '2026-03-06', ...nothing })
  await pass(MINUTE_MS)
  expect(arrived()).toHaveLength(4)
})

test('an alert that can’t be queued is not used up', async () => {
  const { services, connect, review, arrived, pass } = await alertApp()
  await connect('slack')
  const threads = ['a', 'b', 'c', 'd'].map((id) => thread(id))
  // Lets the four reservations succeed and fails only the summary after them. They share a
  // transaction, so the reservations are rolled back too. If they stayed, the second review would
  // find nothing fresh and no alert would ever arrive.
  services.db.exec(`
    CREATE TRIGGER full_disk BEFORE INSERT ON remote_notification_outbox WHEN NEW.trigger_kind = 'summary'
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END
  `)
  await expect(review(...threads)).rejects.toThrow('disk is full')
  services.db.exec('DROP TRIGGER full_disk')
  await review(...threads)
  await pass(MINUTE_MS)
  expect(arrived()).toHaveLength(1)
})
