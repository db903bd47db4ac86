/*
 * Drives connecting, pairing, pausing and testing a channel through the application's own calls,
 * against chat services that a test can make fail by `chat.fault`. Apart from the table for
 * `validateWebhookUrl`, the tests compare the status returned, the sentence an error carries and
 * the messages or requests that the services saw. The last test searches everything the
 * application has said, logged or stored for the secret of the channel.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { alertApp, type ChatService, thread } from '../testing/alert-app.ts'
import { validateWebhookUrl } from './webhook-url.ts'

const CONNECTED = 'TolvaneMail connected\n\nRemote alerts are ready. Only alerts you configure will be sent here.'

test('a chat becomes the receiver by the letters that only the user has', async () => {
  const { tolvane, desktop, chat, clock } = await alertApp()
  const { telegram } = chat
  desktop.openBrowser = async () => {} // the user has Telegram on the phone alone
  // Written before the pairing begins. `begin` asks for the latest update and starts counting
  // after it, so this message is never looked at.
  telegram.say({ id: 5, type: 'private', first_name: 'Eve' }, '/start')
  const { pairingCode = '', ...begun } = await tolvane.beginTelegramPairing(` ${telegram.token} `)
  expect(begun).toMatchObject({ state: 'pairing', botUsername: 'ana_alerts_bot', queuedCount: 0, requiresAction: true })
  expect(pairingCode).toMatch(/^[a-z]{8}$/)
  expect(desktop.openedLinks).toEqual([`https://t.me/ana_alerts_bot?start=${pairingCode}`])

  // The pairing outlives a failed attempt: the same letters are refused twice here and accepted
  // below.
  const no = `No new private /start message was found. Send /start ${pairingCode} to the bot, then try again.`
  await expect(tolvane.completeTelegramPairing()).rejects.toThrow(no)
  // None of these three counts: no letters, the wrong letters, and the right letters from a group
  // instead of a private chat.
  telegram.say({ id: 5, type: 'private', first_name: 'Eve' }, '/start')
  telegram.say({ id: 5, type: 'private', first_name: 'Eve' }, '/start tolvanemail')
  telegram.say({ id: 6, type: 'group' }, `/start ${pairingCode}`)
  await expect(tolvane.completeTelegramPairing()).rejects.toThrow(no)
  expect(chat.messages).toEqual([])

  // Phones may capitalise what is typed or leave a space behind it, so case and outer blanks don't
  // matter.
  telegram.say(telegram.user, `/start ${pairingCode.toUpperCase()} `)
  const status = await tolvane.completeTelegramPairing()
  expect(status).toMatchObject({ state: 'connected', kind: 'telegram', destinationLabel: 'Ana', requiresAction: false })
  // The greeting itself is recorded as a delivery, so a new channel has a last success at once.
  expect(status.lastSuccessfulDelivery).toBe(clock.now().toISOString())
  expect(chat.messages).toMatchObject([{ service: 'telegram', text: CONNECTED }])
})

test('a pairing ends after ten minutes, and the channel before it takes alerts until then', async () => {
  const { tolvane, chat, clock, connect, review, arrived } = await alertApp()
  await connect('slack')
  await tolvane.beginTelegramPairing(chat.telegram.token)
  await review(thread('offer'))
  // Polled without moving the clock, because the next step must move it by exactly the ten minutes
  // of the pairing. A pairing whose end equals the present moment has already expired.
  await expect.poll(arrived).toHaveLength(1)
  await clock.advance(10 * 60_000)
  await expect(tolvane.completeTelegramPairing()).rejects.toThrow(
    'Telegram pairing expired. Start it again with the bot token.',
  )
  expect(await tolvane.remoteNotificationStatus()).toMatchObject({ state: 'connected', kind: 'slack' })
})

test('a webhook is kept only once it was reached', async () => {
  const { tolvane, chat, services } = await alertApp()
  // The greeting is sent before the credential is written, so a refused one leaves no channel
  // behind and remote alerts off.
  chat.fault = () => ({ status: 404 })
  await expect(tolvane.connectRemoteWebhook('discord', chat.discordWebhook)).rejects.toThrow(
    'Discord no longer accepts this connection. Reconnect it in Connections.',
  )
  expect(await tolvane.remoteNotificationStatus()).toEqual({
    state: 'disconnected',
    queuedCount: 0,
    requiresAction: false,
  })
  expect(services.settings.notifications().remoteAlerts).toBe(false)

  chat.fault = () => null
  const named = await tolvane.connectRemoteWebhook('discord', chat.discordWebhook, '  My\n alerts ')
  expect(named).toMatchObject({ state: 'connected', kind: 'discord', destinationLabel: 'My alerts' })
  // An empty label counts as none and falls back to the name of the service.
  expect(await tolvane.connectRemoteWebhook('slack', chat.slackWebhook, '')).toMatchObject({
    destinationLabel: 'Slack channel',
  })
  expect(chat.messages.map(({ text }) => text)).toEqual([CONNECTED, CONNECTED])
})

test('what can’t be connected is refused before anything is sent', async () => {
  const { tolvane, chat } = await alertApp()
  const { slackWebhook } = chat
  // The cast gets past the type, to show that the kind is also checked at run time.
  await expect(tolvane.connectRemoteWebhook('telegram' as never, slackWebhook)).rejects.toThrow(
    'Choose Discord or Slack.',
  )
  await expect(tolvane.connectRemoteWebhook('slack', slackWebhook, 'x'.repeat(81))).rejects.toThrow(
    'Destination labels are limited to 80 characters.',
  )
  // Both halves are too short: a token needs 6 to 12 digits before the colon and at least 25
  // characters after it.
  await expect(tolvane.beginTelegramPairing('4711:short')).rejects.toThrow(
    'That does not look like a Telegram bot token from BotFather.',
  )
  await expect(tolvane.testRemoteNotification()).rejects.toThrow('Connect Telegram, Discord, or Slack first.')
  await expect(tolvane.pauseRemoteNotification(false)).rejects.toThrow(
    'Connect Telegram, Discord, or Slack before enabling remote alerts.',
  )
  // Pausing needs no channel; only enabling does.
  expect(await tolvane.pauseRemoteNotification(true)).toMatchObject({ state: 'disconnected' })
  expect(chat.requests).toEqual([])
})

// Accepted addresses come back trimmed and with the host in lower case, while the path keeps its
// case. Refused are a missing or plain scheme, a query, a user name, a foreign host that merely
// begins like the official one, and a path with a part missing or, for Discord, an id that is no
// number.
test.each([
  ['discord', ' https://DISCORD.com/api/webhooks/12/aB-c_d.e/ ', 'https://discord.com/api/webhooks/12/aB-c_d.e/'],
  ['discord', 'https://discordapp.com/api/webhooks/12/x', 'https://discordapp.com/api/webhooks/12/x'],
  ['slack', 'https://hooks.slack-gov.com/services/T1/B2/c3', 'https://hooks.slack-gov.com/services/T1/B2/c3'],
  ['discord', 'discord.com/api/webhooks/12/x', 'Enter the complete Discord incoming webhook URL.'],
  ['slack', 'http://hooks.slack.com/services/T/B/c', 'Slack webhooks must be an unmodified HTTPS URL.'],
  ['slack', 'https://hooks.slack.com/services/T/B/c?a', 'Slack webhooks must be an unmodified HTTPS URL.'],
  ['slack', 'https://ana@hooks.slack.com/services/T/B/c', 'Slack webhooks must be an unmodified HTTPS URL.'],
  [
    'slack',
    'https://hooks.slack.com.evil.example/services/T/B/c',
    'Use an official Slack incoming webhook URL from hooks.slack.com.',
  ],
  ['slack', 'https://hooks.slack.com/services/T/B', 'Use an official Slack incoming webhook URL from hooks.slack.com.'],
  ['discord', 'https://discord.com/api/webhooks/x/x', 'Use an official Discord incoming webhook URL from discord.com.'],
] as const)('of %s, %j gives %j', (kind, given, expected) => {
  // Turns a result and an error alike into a string, so that one table can hold both.
  const outcome = () => {
    try {
      return validateWebhookUrl(kind, given)
    } catch (error) {
      return (error as Error).message
    }
  }
  expect(outcome()).toBe(expected)
})

test.each<[ChatService, string]>([
  ['telegram', '_telegram_bot_token'],
  ['discord', 'fake-Discord_webhook'],
  ['slack', 'fakeSlackWebhookSecret'],
])('what opens %s stands in its sealed file alone, however its requests fail', async (service, secret) => {
  const lines: unknown[] = []
  // Replaced before the application starts, so that what it logs on the way up is caught too.
  for (const kind of ['debug', 'log', 'warn', 'error'] as const) {
    vi.spyOn(console, kind).mockImplementation((...values) => void lines.push(...values.map(String)))
  }
  const { tolvane, services, desktop, chat, connect, review, clock, settled } = await alertApp()
  await connect(service)
  const said: unknown[] = [await tolvane.remoteNotificationStatus()]
  for (const fault of ['no answer', { status: 400 }, { status: 404 }, { status: 503 }] as const) {
    chat.fault = () => fault
    said.push(await tolvane.testRemoteNotification().catch((error) => error.stack))
    // The fault serves as the thread's id, which makes each round a new conversation with an alert
    // of its own. A repeated one would be dropped and send nothing.
    await review(thread(JSON.stringify(fault)))
    await clock.advance(60_000)
    await settled()
    said.push(await tolvane.remoteNotificationStatus())
  }
  const tables = services.db.prepare(`SELECT name FROM sqlite_schema WHERE type = 'table'`).pluck().all()
  const stored = tables.map((table) => services.db.prepare(`SELECT * FROM "${table}"`).all())
  const folder = desktop.path('userData')
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => path.join(folder, name))
  // Read as latin1, every byte becomes one character, so the secret would be found in binary files
  // such as the database as well.
  const written = files.filter((file) => statSync(file).isFile()).map((file) => readFileSync(file, 'latin1'))
  // Proves that the searched text is really what opens the service. With a misspelt secret the
  // next check would pass without meaning anything.
  expect(JSON.stringify(chat.requests)).toContain(secret)
  expect(JSON.stringify([said, lines, stored, written])).not.toContain(secret)
  expect(said.at(-1)).toMatchObject({ state: 'error', requiresAction: true })
})
