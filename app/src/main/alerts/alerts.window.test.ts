import { BusNotifications } from '@tolvane/desktop/bus/notifications.ts'
import { sessionBus } from '@tolvane/desktop/bus/session-bus.ts'
import { startNotificationService, startSessionBus } from '@tolvane/desktop/testing/notification-service.ts'
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let agents: CommandLineAgents
let bus: Awaited<ReturnType<typeof startSessionBus>>
let service: Awaited<ReturnType<typeof startNotificationService>>

const URGENT = 'What do you say?'
const SAFETY = 'It smells of gas.'

/** Mail comes in and is judged. Gives what the desktop then shows. */
async function told(expected: number, ...mails: readonly (readonly [subject: string, text: string])[]) {
  const before = service.shown.length
  for (const [subject, text] of mails) {
    mail.service.mailbox.add({ subject, conversationId: subject, text, receivedAt: new Date().toISOString() })
  }
  const page = await mail.app.mainPage()
  // Null while the first pass is under way: it may have read that folder already.
  await expect.poll(() => page.evaluate('tolvane.syncNow()')).not.toBeNull()
  await expect.poll(() => service.shown.length - before).toBe(expected)
  return service.shown.slice(before).toSorted()
}

beforeAll(async () => {
  bus = await startSessionBus()
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address)
  service = await startNotificationService()
  agents = new CommandLineAgents()
  vi.stubEnv('PATH', agents.path)
  const judgement = { category: 'needs_reply', confidence: 0.9, should_draft: false, tasks: [] }
  agents.codex.know(URGENT, { ...judgement, urgency_score: 95, safety: false })
  agents.codex.know(SAFETY, { ...judgement, urgency_score: 60, safety: true })
  mail = await openMailWindow('microsoft', () => {})
  const notifications = new BusNotifications(sessionBus(), 'TolvaneMail')
  vi.spyOn(mail.app.desktop.notifications, 'show').mockImplementation((shown) => notifications.show(shown))
})
afterAll(async () => {
  await mail.end()
  await service.bus.close()
  bus.close()
  agents.remove()
})

test('the desktop tells of mail as one wants to be told', async () => {
  const night = Array.from({ length: 30 }, (_, index) => [`Plan ${index + 1}`, URGENT] as const)
  expect(await told(1, ...night)).toEqual([['30 threads need you', 'Open Triage.']])
  expect(await told(1, ['Offer <b>4711</b>', URGENT])).toEqual([['Offer <b>4711</b>', 'Scored 95. Needs you.']])
  const needsYou = (subject: string) => [subject, 'Scored 95. Needs you.']
  const three = ['Lease', 'Menu', 'Visa']
  expect(await told(3, ...three.map((subject) => [subject, URGENT] as const))).toEqual(three.map(needsYou))

  const page = await mail.app.mainPage()
  await page.evaluate('tolvane.setNotifications({ quietHours: true, quietFrom: 0, quietTo: 0 })')
  expect(await told(1, ['Tickets', URGENT], ['Cellar', SAFETY])).toEqual([['Safety: Cellar', 'Scored 60. Needs you.']])
})

test('a click on an alert brings its mail into view, wherever the user is and however much else waits', async () => {
  const { app } = mail
  const cellar = { name: 'Cellar', exact: true } as const
  let page = await app.mainPage()
  await page.evaluate(`location.hash = 'cal'`)
  await page.getByRole('heading', { level: 1, name: 'Calendar' }).waitFor()
  const isInView = async () => {
    const row = page.getByRole('group', cellar)
    const { y, height } = ((await row.isVisible()) && (await row.boundingBox())) || { y: -1, height: 0 }
    return y >= 0 && y + height <= Number(await page.evaluate('innerHeight'))
  }
  const click = async () => {
    await service.click() // the first may come before the desktop has said which notification it is
    return isInView()
  }
  await expect.poll(click).toBe(true)

  await page.getByRole('button', { name: /^FYI/ }).click()
  await page.getByRole('group', cellar).waitFor({ state: 'detached' })
  await service.click()
  await expect.poll(isInView).toBe(true)

  await page.getByRole('group', { name: 'Lease', exact: true }).press('o') // another mail lies over the queue
  await page.getByRole('dialog').waitFor()
  await service.click()
  await expect.poll(isInView).toBe(true)

  await page.getByRole('button', { name: /^FYI/ }).click()
  await app.desktop.windows.all()[0]?.close()
  await expect.poll(() => app.desktop.windows.all()).toEqual([])
  await service.click()
  page = await app.mainPage()
  await expect.poll(isInView).toBe(true)
})
