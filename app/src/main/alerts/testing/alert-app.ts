import type { NotificationSettings } from '@tolvane/core/repos/settings/notification-settings.ts'
import { FakeChatServices } from '@tolvane/testkit/chat/fake-chat-services.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, onTestFinished } from 'vitest'
import { openApp } from '../../ipc/testing/open-app.ts'
import type { AlertedThread } from '../remote/alert-texts.ts'

export type ChatService = 'telegram' | 'discord' | 'slack'

/** The application with the three services that take alerts, for one test. Time stands still until that moves it. */
export async function alertApp(now = '2026-03-02T12:00') {
  const clock = new FakeClock(now)
  const chat = await FakeChatServices.start(clock)
  const app = openApp({ clock, fetch: chat.fetch })
  onTestFinished(() => chat.close())
  app.desktop.openBrowser = chat.telegram.openBrowser
  const { accounts, db, settings, remoteAlerts } = app.services
  const accountId = accounts.connect({ email: 'me@tolvane.example' }).id
  const review = async (...threads: AlertedThread[]) => {
    await clock.advance(1000) // no two reviews end in the same moment
    for (const { threadId } of threads) receive(db, { accountId, threadId })
    await remoteAlerts.queueReviewed(threads)
  }
  const outbox = () =>
    db.prepare('SELECT body, status, attempts FROM remote_notification_outbox ORDER BY rowid').all() as Alert[]

  const settled = () =>
    expect.poll(() => outbox().filter(({ status }) => status === 'sending'), { interval: 1 }).toEqual([])

  return {
    ...app,
    clock,
    chat,
    /** The Reviewer has judged these threads, together. */
    review,
    /** Every alert that there ever was. */
    outbox,
    /** What arrived since the connection was made. */
    arrived: () =>
      chat.messages.filter(({ text }) => !text.startsWith('TolvaneMail connected')).map(({ text }) => text),
    /** As the user connects it. Reviews made from now on are not the first. */
    async connect(service: ChatService, change: Partial<NotificationSettings> = {}): Promise<void> {
      const { tolvane } = app
      if (service === 'telegram') {
        await tolvane.beginTelegramPairing(chat.telegram.token)
        await tolvane.completeTelegramPairing()
      } else {
        await tolvane.connectRemoteWebhook(service, service === 'slack' ? chat.slackWebhook : chat.discordWebhook)
      }
      settings.setNotifications(change)
      await review(thread('calm', { urgencyScore: 0 }))
    },
    /** Nothing is on its way any more. */
    settled,
    /** Time passes, in which every request gets its answer. */
    pass: (ms: number) => settled().then(() => clock.advance(ms, settled)),
  }
}

interface Alert {
  readonly body: string
  readonly status: string
  readonly attempts: number
}

/** An urgent thread, unless the fields say otherwise. */
export function thread(threadId: string, fields: Partial<AlertedThread> = {}): AlertedThread {
  return {
    threadId,
    subject: `About ${threadId}`,
    held: false,
    safety: false,
    urgencyScore: 95,
    messageRevision: '1',
    latestInboundSender: 'Ana',
    reasoning: 'She waits.',
    matchedNotificationRuleIds: [],
    ...fields,
  }
}
