/*
 * Drives the started app through a Playwright page and checks the frame as a whole: its first
 * view, its headings, its edges, and its use by keys. One app and one page serve the tests in
 * turn, so each begins at the view and in the history that the one before has left. Views change
 * some time after a key or a new hash, which is why the tests wait for a heading before they look
 * further.
 */
import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ALL_VIEW_IDS } from '../window/view-ids.ts'

const app = new TestApp()
let page: Page

beforeAll(async () => {
  await app.start()
  page = await app.mainPage()
})
afterAll(() => app.end())

const heading = () => page.locator('main h1').textContent()

test('a new user’s window opens on Setup, and the store answers all it asks', async () => {
  await page.getByRole('heading', { name: 'Set up TolvaneMail' }).waitFor()
  const status = page.locator('.status-bar__row')
  // The text of the row's items is joined without spaces, hence the words that run together.
  await expect.poll(() => status.textContent()).toBe('no mailbox connected5/6 agents automaticv0.2.9ask vesk')
  expect(await page.getByRole('alert').count()).toBe(0)
})

test('every view has a heading and something to say', async () => {
  const headings = new Set<string | null>()
  const own = ALL_VIEW_IDS.filter((view) => view !== 'drafts') // without a mailbox they look like the mail
  for (const view of own) {
    await app.desktop.windows.all()[0]?.setHash(view)
    // Waits until the heading is one that no earlier view had. Two views with the same heading
    // would let this time out.
    await expect.poll(async () => headings.has(await heading())).toBe(false)
    headings.add(await heading())
    expect((await page.locator('main').innerText()).length).toBeGreaterThan(40)
  }
})

test('a view has the same edges whether it scrolls or not', async () => {
  const edgesOf = async (view: string, title: string) => {
    await app.desktop.windows.all()[0]?.setHash(view)
    await page.getByRole('heading', { name: title, level: 1 }).waitFor()
    const scrolls = await page.locator('main').evaluate((main) => main.scrollHeight > main.clientHeight)
    const head = await page.locator('main header').first().boundingBox()
    return { scrolls, edges: [head?.x, head?.width] }
  }
  const long = await edgesOf('agents', 'Agents')
  const short = await edgesOf('log', 'Activity log')
  // Guards the comparison below: if both views scrolled, or neither did, equal edges would prove
  // nothing.
  expect([long.scrolls, short.scrolls]).toEqual([true, false])
  expect(short.edges).toEqual(long.edges)
})

test('the window is used by keys alone, and a reload keeps the place', async () => {
  await page.locator('[data-item="tasks"]').click()
  await page.getByTitle('Agents that run on new mail').focus()
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Agents' }).waitFor()
  await page.reload()
  await page.getByRole('heading', { name: 'Agents' }).waitFor()
  // The history outlives the reload, so one step back still finds Tasks.
  await page.goBack()
  await page.getByRole('heading', { name: 'Tasks' }).waitFor()
})

test.each(['main', '.app-sidebar'])('a command leads from %s to a view, and Tab into it', async (place) => {
  await page.locator(`${place} button`).first().focus()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('memory')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Memory' }).waitFor()
  // The palette keeps the window behind it inert, so a Tab pressed too early could not land in the
  // view.
  await page.locator('.command-palette-panel').waitFor({ state: 'detached' })
  await page.keyboard.press('Tab')
  expect(await page.locator('main :focus').count()).toBe(1)
})
