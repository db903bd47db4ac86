/*
 * Plays through answering, forwarding and sending in an app window with a Microsoft test mailbox,
 * largely by keyboard, and checks after each step where the focus is. The window is opened once
 * for all tests. Each test reloads the page and returns to the inbox, but the mailbox behind it is
 * the same throughout, so what one test saves is there for the next. `mail.service` lets a test
 * make the service fail and see what was delivered.
 */
import { everydayMail } from '@tolvane/testkit/mail/everyday-mail.ts'
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page

beforeAll(async () => {
  mail = await openMailWindow('microsoft', (mailbox) => {
    for (const each of everydayMail) mailbox.add(each)
  })
  page = mail.page
})
afterAll(() => mail.end())
beforeEach(async () => {
  await page.setViewportSize({ width: 760, height: 640 }) // the least that the window has
  await page.reload()
  await page.locator('[data-item=mail]').click()
  await folder('Inbox').click()
  await page.getByText('22 conversations').waitFor()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const row = (subject: string) => page.locator('[data-thread-id]', { has: page.getByText(subject, { exact: true }) })
const folder = (name: string) =>
  page.getByRole('navigation', { name: 'Mailbox locations' }).getByRole('button', { name, exact: true })
const body = () => page.getByRole('textbox', { name: 'Message body' })
const messages = () => page.getByRole('region', { name: 'Conversation content' })
const dock = () => page.getByRole('region', { name: 'Drafts and reply' })
const focused = () => page.locator(':focus').evaluate((element) => element.ariaLabel ?? element.textContent)
const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
/**
 * An element without a box counts as 0 to 0.
 */
async function edges(name: string): Promise<{ readonly top: number; readonly bottom: number }> {
  const { y = 0, height = 0 } = (await page.locator(name).boundingBox()) ?? {}
  return { top: y, bottom: y + height }
}
/** In px. */
async function answeredInSight(): Promise<number> {
  const room = await edges('.inbox-reader-scroll')
  const answered = await edges('[data-newest]')
  // The height that both share: a mail from 300 to 700 in a room from 100 to 500 gives 500 - 300 =
  // 200. If they do not meet, the result is negative.
  return Math.min(answered.bottom, room.bottom) - Math.max(answered.top, room.top)
}

test('the mail can be read and scrolled beside its answer, and Send stays where it is', async () => {
  await row('Minutes, 24 February').click()
  await button('Reply').press('Enter')
  await expect.poll(focused).toBe('Message body')
  const send = await button('Send').boundingBox()
  expect(await answeredInSight()).toBeGreaterThan(200)
  const place = () => messages().evaluate((element) => element.scrollTop)
  const before = await place()
  await page.keyboard.type('Four levels are')
  await messages().hover()
  await page.mouse.wheel(0, 150)
  await expect.poll(place).toBe(before + 150)
  // Nothing focuses the field again after the wheel, so the whole sentence arrives only if
  // scrolling the mail left the focus there.
  await page.keyboard.type(' fine.')
  await page.getByText('Saved locally').waitFor()
  expect(await body().inputValue()).toBe('Four levels are fine.')
  expect(await place()).toBe(before + 150)

  // What is said of another change lies over the mail.
  await button('Mark unread').click() // by now the mail has been marked read by itself
  await page.locator('.change-notes .note').waitFor()
  expect((await edges('.change-notes')).bottom).toBeLessThanOrEqual((await edges('.thread-dock')).top)
  // Measured before the typing, the scrolling and the note; none of them may have moved it.
  expect(await button('Send').boundingBox()).toEqual(send)
})

test('the mail can be read beside its answer also where another draft waits', async () => {
  await row('Minutes, 24 February').click()
  // This is the reply that the test above has saved, so the order of the two counts.
  await dock().getByText('1 draft waiting').waitFor()
  await button('Forward').press('Enter')
  await body().waitFor()
  expect(await answeredInSight()).toBeGreaterThan(200)
})

test('while an answer is open no letter is a command, and each Escape closes one thing', async () => {
  await row('Re: Racks for hall 2').click()
  await button('Reply all').press('Enter')
  await expect.poll(focused).toBe('Message body')
  // Away from the text field, on a button and then on the mail, the keys would not be typed as
  // text. The answer must still be open after both.
  await button('Attach').focus()
  await press('j', 'Backspace')
  await messages().focus()
  await press('j', 'Backspace')
  expect(await body().count()).toBe(1)
  await body().fill('On the 23rd then.')
  await button('Discard').press('Enter')
  await page.getByText('Discard this draft?').waitFor()
  // The first Escape closes the question, the second the answer, and the one at the end the
  // reader. Each time the focus goes back to where that thing was opened from, or to what stands
  // for it.
  await press('Escape')
  await expect.poll(focused).toBe('Discard')
  await press('Escape')
  await expect.poll(focused).toBe('Review draft')
  // With the answer closed, the letters are commands again: on to the next mail and back.
  await press('j')
  await page.getByRole('heading', { name: 'AW: Angebot 7731 – Rückfrage' }).waitFor()
  await press('k')
  await dock().getByText('Reply all to ').waitFor()
  expect(await body().count()).toBe(0) // asked for once, opened once
  await press('Escape')
  await expect.poll(focused).toContain('Re: Racks for hall 2')
})

test('a draft is opened from the list, written on and sent there', async () => {
  await row('Reading for the trip').click()
  await button('Reply').press('Enter')
  await body().fill('It is in')
  // One for the answer, one for the reader.
  await press('Escape', 'Escape')
  await button('‹ Folders').click()
  await folder('Drafts').press('Enter')
  const draft = page.locator('[data-draft-id]', { hasText: 'Re: Reading for the trip' })
  await draft.press('Enter')
  await expect.poll(focused).toBe('Message body')
  await page.keyboard.type(' the cellar.')
  await button('Minimize').press('Enter')
  await expect.poll(focused).toContain('Re: Reading for the trip')
  await press('Enter')
  await expect.poll(() => body().inputValue()).toBe('It is in the cellar.')
  await press('Escape')
  await expect.poll(focused).toContain('Re: Reading for the trip')
  await press('Enter')
  await expect.poll(focused).toBe('Message body')
  // The first attempt to send is to fail for want of a connection.
  mail.service.fault = () => 'no answer'
  await press('Control+Enter')
  await expect.poll(focused).toMatch(/^Undo send/)
  // Sending waits until the time for undoing is over, so the failure cannot show before this.
  await mail.undoTimeOver()
  await draft.getByText('Not sent — There is no connection to Outlook.').waitFor()
  // The focus is on Send again, so the Enter below is the second attempt.
  await expect.poll(focused).toBe('Send')
  mail.service.fault = () => null
  await press('Enter')
  await expect.poll(focused).toMatch(/^Undo send/)
  await mail.undoTimeOver()
  await page
    .locator('.change-notes')
    .getByText(/^Sent /)
    .waitFor()
  await draft.waitFor({ state: 'hidden' })
  // The failed attempt has delivered nothing, and the second went out once.
  expect(mail.service.mailbox.deliveries).toHaveLength(1)
  // The draft's row is gone, and the focus with it if nobody moved it. Tab would then start from
  // the page and not land in the list pane.
  await press('Tab') // the focus has not fallen to the page
  expect(await page.locator('.list-pane :focus').count()).toBe(1)
})
