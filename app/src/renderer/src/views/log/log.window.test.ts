/*
 * Works the activity log in an open app window and checks that an Undo hits the entry aimed at
 * while the list grows. Each test gets its own app with 60 tasks written through the page's
 * `tolvane` bridge, and starts once rows show. What was undone is read back from the journal over
 * the same bridge and compared by summary, since places in the list shift.
 */
import { fillDisk } from '@tolvane/testkit/full-disk.ts'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Locator, Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ActivityItem } from '#shared/views/activity.ts'

let app: TestApp
let page: Page

beforeEach(async () => {
  app = new TestApp()
  await app.start()
  page = await app.mainPage()
  await write(60)
  await page.locator('[data-item=log]').click()
  await page.locator('.log-row').first().waitFor()
})
afterEach(() => app.end())

/** Each is an entry of the journal, with a name of its own. */
const write = (tasks: number) =>
  page.evaluate(`(async () => {
    globalThis.written ??= 0
    for (let left = ${tasks}; left > 0; left--) await tolvane.createTask({ title: 'Task ' + ++written + '.' })
  })()`)
const undone = async () => {
  const entries = await page.evaluate<ActivityItem[]>('tolvane.activity(1000)')
  return entries.filter(({ undoneAt }) => undoneAt).map(({ summary }) => summary)
}
/** Also of a row out of sight, which has no text that is drawn. */
const summaryOf = (row: Locator) => row.locator('.log-row__what > span').first().textContent()
/**
 * The lookup runs anew at each use, so `nth(3)` can mean another row once entries have come in.
 */
const undoable = () => page.locator('.log-row', { has: page.getByRole('button', { name: 'Undo', exact: true }) })
const refresh = () => page.evaluate(`dispatchEvent(new Event('tolvane:refresh'))`)

test('while entries are written, each Undo takes back the one that was pointed at', async () => {
  await page.evaluate(`
    writing = setInterval(() => tolvane.createTask({ title: 'Task ' + ++written + '.' }), 100)
    0 // a timer is nothing that a page can give away
  `)
  const expected: (string | null)[] = []
  for (const place of [0, 3, 40, 59]) {
    await undoable().nth(place).getByRole('button', { name: 'Undo' }).hover()
    expected.push(await summaryOf(page.locator('.log-row:hover')))
    const first = page.locator('.log-row').first()
    const newest = await summaryOf(first)
    const newestNow = () => refresh().then(() => summaryOf(first))
    await expect.poll(newestNow).not.toBe(newest)
    // Pressed where the pointer rests, after a newer entry has come in on top. A locator's click
    // would look for the button again and so hide a row that had slipped.
    await page.mouse.down()
    await page.mouse.up()
    await expect.poll(undone).toHaveLength(expected.length)
  }
  await page.evaluate('clearInterval(writing)')
  // The journal's order need not be that of the clicks, so both sides are sorted.
  expect((await undone()).sort()).toEqual(expected.sort())
})

test('a refusal far down the page is seen, and the way on by keys is the same', async () => {
  const makeRoom = fillDisk('undo')
  const button = undoable().nth(50).getByRole('button', { name: 'Undo' })
  await button.press('Enter')
  await page.getByRole('alert').getByText('The disk is full.').waitFor()
  // Without a box, -1 fails the first check. The row is the 51st, yet the message has to start
  // within the upper 100 px.
  const top = (await page.getByRole('alert').boundingBox())?.y ?? -1
  expect(top).toBeGreaterThan(0)
  expect(top).toBeLessThan(100)

  makeRoom()
  const summary = await summaryOf(undoable().nth(50))
  // Enter goes to whatever has the focus: the refusal must have left it on the same button.
  await page.keyboard.press('Enter')
  await expect.poll(undone).toEqual([summary])
  await expect.poll(() => page.getByRole('alert').count()).toBe(0)
  await expect.poll(() => summaryOf(page.locator('.log-row:focus'))).toBe(summary)
})

test('a menu stays while entries come in above its row, and closes when the list is scrolled', async () => {
  const summary = await summaryOf(undoable().nth(3))
  const openMenu = () => undoable().nth(3).getByRole('button', { name: 'More actions' }).click()
  await openMenu()
  await write(5)
  await refresh()
  await page.getByText('65 on screen').waitFor()
  // The second frame's callback runs after the first frame's work is done, so the menu has had
  // time to follow its row.
  await page.evaluate('new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))')
  await page.getByRole('menuitem', { name: 'Undo this' }).click()
  await expect.poll(undone).toEqual([summary])

  await openMenu()
  await page.mouse.wheel(0, 200)
  await page.getByRole('menu').waitFor({ state: 'detached' })
})
