import type { MimePart } from '@tolvane/testkit/gmail/mime.ts'
import { everydayMail } from '@tolvane/testkit/mail/everyday-mail.ts'
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'

let page: Page

const button = (name: string) => page.getByRole('button', { name, exact: true })
const count = () => page.locator('.inbox-header__meta').textContent()
const reader = () => page.getByRole('region', { name: 'Conversation reader' })
const row = (subject: string) => page.locator('[data-thread-id]', { has: page.getByText(subject, { exact: true }) })
const focused = () => page.locator(':focus').evaluate((element) => element.ariaLabel ?? element.textContent)

async function showMail(conversations: number): Promise<void> {
  page.setDefaultTimeout(5000)
  await page.reload()
  await page.locator('[data-item=mail]').click()
  await page.getByText(`${conversations} conversations`).waitFor()
}

describe('in an Outlook mailbox', () => {
  let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
  const inFolder = (name: string) => mail.service.mailbox.in(name).map(({ subject }) => subject)

  beforeAll(async () => {
    mail = await openMailWindow('microsoft', (mailbox) => {
      for (const each of everydayMail) mailbox.add({ ...each, folder: 'archive' })
      for (let number = 50; number > 0; number--) {
        mailbox.add({ subject: `Plan ${number}`, receivedAt: new Date(Date.now() - number * 60_000).toISOString() })
      }
    })
    page = mail.page
    await showMail(50)
  })
  afterAll(() => mail.end())

  test('50 are archived, but for one that the provider refuses, and come back', async () => {
    const [refused] = mail.service.mailbox.in('inbox')
    mail.service.fault = ({ path }) =>
      decodeURIComponent(path).includes(`${refused?.id}/move`) ? { status: 403, code: 'ErrorAccessDenied' } : null
    await page.getByRole('checkbox').first().focus()
    for (let ticked = 0; ticked < 50; ticked++) {
      await page.keyboard.press('Space')
      await page.keyboard.press('Tab')
      await page.keyboard.press('Tab')
    }
    expect(await focused()).toBe('Archive') // behind the last row
    await page.getByText('50 selected').waitFor()
    await page.keyboard.press('Enter')
    await page.getByText(/^49 changed; 1 failed\./).waitFor()
    await expect.poll(count).toBe('1 conversations')
    expect(inFolder('inbox')).toEqual([refused?.subject])

    await button('Undo').click()
    await page.getByText('Mailbox state restored exactly.').waitFor()
    await expect.poll(count).toBe('50 conversations')
    expect(inFolder('inbox')).toHaveLength(50)
  })

  test('a mail that is looked at for two seconds is read, and nothing else on the screen changes', async () => {
    mail.service.fault = () => null
    await page.getByRole('group', { name: 'Show' }).getByText('Unread').click()
    await row('Plan 5').click()
    const words = () => page.locator('.app-shell').innerText()
    const before = await words()
    await button('Mark unread').waitFor()
    expect(await words()).toBe(before.replace('Mark read', 'Mark unread'))
    expect(mail.service.mailbox.in('inbox').find(({ subject }) => subject === 'Plan 5')?.isRead).toBe(true)
    await page.keyboard.press('j')
    await page.getByRole('heading', { name: 'Plan 6' }).waitFor()
    await page.keyboard.press('Escape')
    await expect.poll(focused).toContain('Plan 6')
    await button('All').click()
  })

  test('a folder is made, and a conversation moved there with the mouse', async () => {
    await button('New folder').click()
    await page.getByLabel('Name').fill('Claims')
    await page.keyboard.press('Enter')
    await page.getByText('Created folder “Claims” in Outlook.').waitFor()
    await row('Plan 7').dragTo(button('Claims'))
    await page.getByText('Move confirmed by provider.').waitFor()
    const claims = [...mail.service.mailbox.folders.values()].find(({ displayName }) => displayName === 'Claims')
    expect(inFolder(claims?.id ?? '')).toEqual(['Plan 7'])
  })
})

describe('in a Gmail mailbox', () => {
  let mail: Awaited<ReturnType<typeof openMailWindow<'google'>>>

  beforeAll(async () => {
    mail = await openMailWindow('google', (mailbox) => {
      mailbox.addFolder('Claims')
      for (const each of everydayMail) mailbox.add(each)
    })
    page = mail.page
    await showMail(22)
  })
  afterAll(() => mail.end())

  const labelsOf = (subject: string) => {
    const isIt = ({ headers }: MimePart) => headers.some(({ name, value }) => name === 'Subject' && value === subject)
    return [...mail.service.mailbox.messages.values()].find(({ mime }) => isIt(mime))?.labelIds
  }

  test('a label is put on a conversation, and taken off', async () => {
    const [claims] = [...mail.service.mailbox.labels.values()].filter(({ name }) => name === 'Claims')
    await row('Reading for the trip').click()
    for (const [words, isOn] of [
      ['Not applied', true],
      ['Applied to all', false],
    ] as const) {
      await button('Labels…').click()
      await page.getByRole('checkbox', { name: `Claims ${words}` }).click()
      await button('Apply labels').click()
      await expect.poll(() => labelsOf('Reading for the trip')?.has(claims?.id ?? '')).toBe(isOn)
      await page.getByText('Labels confirmed by provider.').waitFor()
    }
    expect(await reader().getByRole('heading', { level: 1 }).textContent()).toBe('Reading for the trip')
    await page.keyboard.press('Escape')
  })

  test('what has no room in the toolbar is in its menu, and each Escape closes one thing', async () => {
    const actions = () => reader().getByRole('toolbar').getByRole('button').allTextContents()
    await row('Reading for the trip').click()
    const whole = await actions()
    expect(whole).toHaveLength(4)
    await page.setViewportSize({ width: 460, height: 640 })
    await expect.poll(actions).toContain('···')
    await button('More actions').click()
    const hidden = await page.getByRole('menuitem').allTextContents()
    expect([...(await actions()).slice(0, -1), ...hidden]).toEqual(whole)
    await page.keyboard.press('Escape')
    await expect.poll(focused).toBe('More actions')
    await page.keyboard.press('Escape')
    await expect.poll(focused).toContain('Reading for the trip')
    await page.setViewportSize({ width: 1100, height: 1100 })
  })

  test('a long mail opens where it was left', async () => {
    const scroller = page.getByRole('region', { name: 'Conversation content' })
    const place = () => scroller.evaluate((element) => element.scrollTop)
    await row('Stock list, complete').click()
    await reader().getByText('Article 10000').waitFor()
    await scroller.hover()
    await page.mouse.wheel(0, 9000)
    await expect.poll(place).toBe(9000)
    await page.keyboard.press('j')
    await expect.poll(place).toBe(0)
    await page.keyboard.press('Control+k')
    await page.keyboard.press('k')
    await expect.poll(place).toBe(9000)
    await page.keyboard.press('Backspace')
    await expect.poll(focused).toContain('Stock list')
  })
})
