/*
 * Checks in a real window what depends on focus, scrolling, layout and reloads around the settings
 * page. The tests share one window and one mailbox holding a single message, opened once and ended
 * after the last test. Each test starts from a reloaded page, yet what an earlier test has stored
 * is not reset by that.
 */
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'

let mail: Awaited<ReturnType<typeof openMailWindow<'google'>>>
let page: Page

beforeAll(async () => {
  mail = await openMailWindow('google', (mailbox) => {
    mailbox.add({ subject: 'Racks for hall 2', text: 'How many?' })
  })
  page = mail.page
  await page.setViewportSize({ width: 1024, height: 700 })
})
afterAll(() => mail.end())
beforeEach(() => page.reload())

const button = (name: string) => page.getByRole('button', { name, exact: true })
const open = (view: string) => page.locator(`[data-item=${view}]`).click()
/**
 * Gives the id where the element has one and its text otherwise, so the expected value may be
 * "signature-text" for a field or "Sync now" for a button.
 */
const focused = () => page.locator(':focus').evaluate((element) => element.id || element.textContent)
const row = () => page.locator('[data-thread-id]', { hasText: 'Racks for hall 2' })

test('a signature that a reply lacks is written with the next keys, and the reply is there again', async () => {
  await open('mail')
  await row().click()
  await button('Reply').press('Enter')
  await page.getByRole('textbox', { name: 'Message body' }).waitFor()
  await page.keyboard.type('Forty.')
  await button('Add a signature').click()
  await expect.poll(focused).toBe('signature-text')
  // The field already has the focus while the stored signature is still loading, so the typing
  // waits until that note is gone.
  await page.getByText('Loading signature…').waitFor({ state: 'detached' })
  await page.keyboard.type('Ana Lindqvist')
  // Saves by keyboard alone: Tab has to lead from the text to the button that stores it.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByText('Signature saved.').waitFor()

  await button('Back to your draft').click()
  await button('Signature and original message are added below').waitFor()
  const body = page.getByRole('textbox', { name: 'Message body' })
  // Focus may arrive a little after the view, hence the polling. The body must then hold just the
  // typed "Forty.", with the signature kept apart from it.
  await expect.poll(() => body.evaluate((element) => element.matches(':focus'))).toBe(true)
  expect(await body.inputValue()).toBe('Forty.')
})

test('a role that is being typed is stored when an alert opens another view, and when the window closes', async () => {
  await open('settings')
  // Asks the bridge and not the input, so it proves that the role was stored. As a string the code
  // runs in the page, where `tolvane` is a global.
  const role = () => page.evaluate('tolvane.profile().then(({ role }) => role)')
  await page.getByLabel('Role').fill('CFO')
  // Changes the view without a click or a key, so nothing takes the focus from the field before
  // the view goes.
  await page.evaluate(`location.hash = 'cal'`)
  await expect.poll(role).toBe('CFO')
  await open('settings')
  await page.getByLabel('Role').fill('CEO')
  // The reload stands in for closing the window: the page is torn down while the text is still
  // being edited.
  await page.reload()
  await expect.poll(role).toBe('CEO')
})

test('what is refused far down the page is said in view', async () => {
  const refusal = vi.spyOn(mail.app.desktop, 'showFile').mockRejectedValue(new Error('There is no file manager.'))
  await open('settings')
  await button('This machine').click()
  // The position is compared before and after the refusal, since the message must neither push the
  // content down nor scroll it away.
  const place = () => button('Show the log file').boundingBox()
  const before = await place()
  await button('Show the log file').click()
  const problem = page.getByRole('alert').filter({ hasText: 'There is no file manager.' })
  await problem.waitFor()
  const top = async (target: Locator) => (await target.boundingBox())?.y ?? 0
  // The message sits 8 pixels below the top edge of the main area, however far down the button is.
  expect((await top(problem)) - (await top(page.locator('main')))).toBe(8)
  expect(await top(page.locator('.app-shell'))).toBe(0) // the page scrolls, and never the window
  expect(await place()).toEqual(before)
  refusal.mockRestore()
  await button('Retry loading settings').click()
  await problem.waitFor({ state: 'detached' })
  await button('Notifications').click()
  await page.getByRole('switch', { name: 'Quiet hours' }).click()
  // Just the start is chosen here. The 06:00 in the sentence below is the end that was already
  // set.
  await page.getByLabel('From', { exact: true }).selectOption('21:00')
  await page.getByText('21:00 to 06:00 · safety mail still comes through').waitFor()
})

test('a mailbox that has lost its grant is connected again where it says so', async () => {
  await open('settings')
  // The page learns of the lost grant through the sync that follows, which is what brings up the
  // button to reconnect.
  mail.service.identity.revoke()
  await button('Sync now').click()
  await button('Reconnect Gmail').press('Enter')
  await button('Sync now').waitFor()
  // The reconnect button held the focus and is replaced, so the focus has to move on to its
  // successor for keyboard users.
  expect(await focused()).toBe('Sync now')
})
