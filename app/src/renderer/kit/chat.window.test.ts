/*
 * Drives the chat in a real browser page: typing and bringing in threads, closing layers with
 * Escape, and keeping the reading place while an answer arrives. The tests share one page, opened
 * once; before each test the storage is emptied, the page reloaded and the chat chosen. The
 * helpers build their locators when called, because the page doesn't exist yet while the module
 * loads.
 */
import { openPage } from '@tolvane/testkit/open-page.ts'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'

let page: Page

beforeAll(async () => {
  page = await openPage(import.meta.dirname)
  await page.setViewportSize({ width: 1024, height: 700 })
})
afterAll(() => page.context().browser()?.close())
beforeEach(async () => {
  // Has to come before the reload, or the fresh page would start from what the last test stored.
  await page.evaluate('localStorage.clear()')
  await page.reload()
  await button('Chat').click()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const box = () => page.getByRole('combobox', { name: 'Message Vesk' })
const log = () => page.getByRole('log')
const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}

test('what is typed goes into the box from the first key on, also right behind a chosen thread', async () => {
  await button('About a new mail').press('Enter')
  await page.keyboard.type('Compare with @parcel')
  await page.getByRole('option', { name: 'Your parcel' }).waitFor()
  await page.keyboard.press('Enter')
  await page.keyboard.type('this one')
  expect(await box().inputValue()).toBe('Compare with this one')
  await press('Enter')
  await page.getByText('Vesk is thinking').waitFor()
  await page.keyboard.type('And then')
  // The caret now stands between "th" and "en". The hyphen typed after the answer has to land
  // there, which shows that the answer moved neither the focus nor the caret.
  await press('ArrowLeft', 'ArrowLeft')
  await page.getByText('Who signs for the delivery.').waitFor() // the answer
  await page.keyboard.type('-')
  expect(await box().inputValue()).toBe('And th-en')
  expect(await page.getByRole('group', { name: 'Sources read' }).textContent()).toMatch(/^SourcesYour parcel/)
})

test('Escape closes one thing at a time', async () => {
  await button('Ask anything').click()
  await button('Switch conversation').click()
  await box().click()
  await page.keyboard.type('@')
  const threads = page.getByRole('listbox', { name: 'Threads to bring in' })
  const conversations = page.getByRole('list', { name: 'Conversations' })
  await threads.waitFor()
  await press('ArrowUp') // to the last one, which has to be scrolled to
  const chosen = threads.getByRole('option', { selected: true })
  // Comparing the lower edges tells whether the option is really in sight; being selected alone
  // wouldn't prove that the list scrolled.
  const bottomOf = (part: Locator) => part.evaluate((element) => element.getBoundingClientRect().bottom)
  expect(await bottomOf(chosen)).toBeLessThan(await bottomOf(threads))
  await press('Escape')
  // The counts read as suggestions, then conversations: the first Escape takes only the
  // suggestions, the second the conversations. The typed @ survives both, and the third closes the
  // chat.
  expect([await threads.count(), await conversations.count()]).toEqual([0, 1])
  await press('Escape')
  expect([await conversations.count(), await box().inputValue()]).toEqual([0, '@'])
  await press('Escape')
  await box().waitFor({ state: 'detached' })
})

test('an answer moves nothing for those who read further up', async () => {
  await button('A long talk').click()
  const question = page.getByText('Question 20?', { exact: true })
  await question.waitFor({ state: 'attached' })
  // The distance left to the end of the log: content of 2000, a view of 500 and a scroll position
  // of 1500 give 0. Less than 1 is accepted because scroll positions can be fractions.
  const below = () => log().evaluate((element) => element.scrollHeight - element.clientHeight - element.scrollTop)
  await expect.poll(below).toBeLessThan(1)
  await page.keyboard.type('And now?')
  await press('Enter')
  await question.scrollIntoViewIfNeeded()
  const top = async () => (await question.boundingBox())?.y ?? 0
  // Must be measured after scrolling up and before the answer is complete; otherwise the
  // comparison would miss the shift it is looking for.
  const before = await top()
  await page.getByText('Vesk is thinking').waitFor({ state: 'detached' })
  expect(Math.abs((await top()) - before)).toBeLessThan(1) // the two oldest turns have gone from the top
  await button('New activity ↓').click()
  await expect.poll(below).toBeLessThan(1)
  expect(await button('New activity ↓').count()).toBe(0)
})
