/*
 * Follows the keyboard focus through the thread window: round its controls, into a reply, into a
 * dialog on top, and back to what opened it. Each test starts from a reloaded page with the
 * "Thread window" screen chosen, so drafts from one do not show up in the next. Focus may move a
 * little after a key is pressed, so it is mostly polled by name.
 */
import { openPage } from '@tolvane/testkit/open-page.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'

let page: Page

beforeAll(async () => {
  page = await openPage(import.meta.dirname)
  await page.setViewportSize({ width: 760, height: 640 })
})
afterAll(() => page.context().browser()?.close())
beforeEach(async () => {
  await page.reload()
  await button('Thread window').click()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const body = () => page.getByRole('textbox', { name: 'Message body' })
/**
 * Each key is awaited before the next, so they arrive in the order given.
 */
const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
/**
 * Names the focused element by its label, or else by its text up to the first dot between spaces:
 * "Reply · r" would give "Reply".
 */
const focused = () =>
  page.locator(':focus').evaluate((element) => element.ariaLabel ?? element.textContent?.replace(/ · .*/, ''))
const expectFocus = (name: string) => expect.poll(focused).toBe(name)
const row = (subject: string) => page.locator('.kit-threads__row', { hasText: subject })

test('a reply is written with the keys alone, and each Escape closes one layer', async () => {
  await row('Minutes, 24 February').focus()
  // Kept for the end, when closing the window has to bring the focus back to this row.
  const opened = await focused()
  await press('Enter')
  await page.getByRole('dialog').getByText('Hall 2 gets racks with four levels.').waitFor()
  const messages = page.locator('.thread-window__messages')
  // No Tab comes before it, so the messages have to take keys as soon as the window is open.
  await press('PageDown')
  await expect.poll(() => messages.evaluate((element) => element.scrollTop)).toBeGreaterThan(0)

  await press('Shift+Tab') // from the messages to what stands before them
  await expectFocus('Close the thread')
  await press('Shift+Tab') // and round to the last
  await expectFocus('Reply')
  await press('Tab')
  await expectFocus('Close the thread')
  await press('Shift+Tab', 'Enter')
  await expectFocus('Message body')
  await page.keyboard.type('The 23rd suits us.')
  // The text has to be stored before the composer closes, since it is expected again further down.
  await page.getByText('Saved locally').waitFor()

  await button('Discard').press('Enter')
  await page.getByText('Discard this draft?').waitFor()
  // The first Escape closes only the question and leads back to the button that asked it. The
  // second closes the composer but keeps the draft, which "Review draft" then opens again.
  await press('Escape')
  await expectFocus('Discard')
  await press('Escape')
  await expectFocus('Review draft')
  expect(await body().count()).toBe(0)
  await press('Enter')
  await expect.poll(() => body().inputValue()).toBe('The 23rd suits us.')
  // One for the composer and one for the window.
  await press('Escape', 'Escape')
  await expect.poll(focused).toBe(opened)
  // Anything still `inert` after the window has closed could be neither clicked nor focused.
  expect(await page.locator('[inert]').count()).toBe(0)
})

test('Escape in a dialog over the window is for the dialog, also while a reply is open', async () => {
  await button('Open with its reason').press('Enter')
  await button('Reply').press('Enter')
  await expectFocus('Message body')
  await button('That’s wrong').press('Enter')
  await page.getByLabel('Note').press('Escape')
  await expectFocus('That’s wrong')
  // The reply is still open, so the dialog's Escape did not go through to the layer below. The
  // next two close the reply and then the window.
  expect(await body().count()).toBe(1)
  await press('Escape')
  expect(await body().count()).toBe(0)
  await press('Escape')
  await expectFocus('Open with its reason')
})

test('the focus stays in the dock while drafts fold, are sent and go', async () => {
  await row('Re: Racks for hall 2').press('Enter')
  await button('Review drafts').press('Enter')
  const minimize = page.getByRole('button', { name: 'Minimize' })
  await expect.poll(() => minimize.count()).toBe(2)
  // One of the two composers folds, and the focus goes to the button that stands for it. That
  // leaves a single message body, which `body()` needs in order to be focused below.
  await minimize.first().press('Enter')
  await expectFocus('Your forward')
  await body().focus()
  await press('Control+Enter')
  await expect.poll(focused).toMatch(/^Undo send/)
  const others = page.locator('[data-draft-id]')
  await page
    .getByRole('status')
    .getByText(/^Sent /)
    .first()
    .waitFor()
  await expect.poll(() => others.count()).toBe(1)
  // The element that had the focus goes with the sent draft, so the focus has to move on to the
  // draft that is left.
  await expectFocus('Your forward')
  await press('Enter')
  await button('Discard').press('Enter')
  await expect.poll(() => page.getByText('No drafts on this thread').count()).toBe(1)
  // With no draft left, Escape must still reach the window, close it and return to the row.
  await press('Escape')
  await expect.poll(focused).toContain('Re: Racks for hall 2')
})
