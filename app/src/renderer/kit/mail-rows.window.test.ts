/*
 * Drives the rows of the kit page in a browser: their menu, the notice after a change with its
 * undo, and the form for a task. One page serves all the tests and is reloaded before each, so
 * that what one test changed in memory is gone for the next. Panels are checked by measured boxes,
 * and polled where they may still be moving.
 */
import { openPage } from '@tolvane/testkit/open-page.ts'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'

const WIDTH = 1000
const HEIGHT = 700

let page: Page

beforeAll(async () => {
  page = await openPage(import.meta.dirname)
  await page.setViewportSize({ width: WIDTH, height: HEIGHT })
})
afterAll(() => page.context().browser()?.close())
beforeEach(async () => {
  await page.reload()
  await page.getByRole('button', { name: 'Mail rows' }).click()
})

const row = (place: number) => page.locator('.kit-mail-row').nth(place)
/**
 * Matches the beginning of the name, so whatever follows the label does not matter. The label
 * becomes part of a pattern, so signs with a meaning there would need escaping.
 */
const item = (label: string) => page.getByRole('menuitem', { name: new RegExp(`^${label}`) })
const press = (key: string) => page.keyboard.press(key)
const hasFocus = (element: Locator) => element.evaluate((it) => it === it.ownerDocument.activeElement)
const notice = () => page.getByRole('region', { name: / status for / })

async function boxOf(element: Locator) {
  // An element that is not visible has no box. Zeros let a poll go on until it has one.
  const { x, y, width, height } = (await element.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  return { left: x, top: y, right: x + width, bottom: y + height }
}

/** The panel has come to rest ten pixels from its row, or nearly: heights are rounded. */
async function expectBeside(panel: Locator, its: Locator): Promise<void> {
  await expect
    .poll(async () => {
      const [at, of] = [await boxOf(panel), await boxOf(its)]
      // The greater difference is the gap, whether the panel is above or below. With a row from
      // 100 to 140 and a panel from 150 to 250, the two are 10 and -150, so the gap is 10.
      return Math.abs(Math.max(at.top - of.bottom, of.top - at.bottom) - 10) <= 1
    })
    .toBe(true)
  const { left, top, right, bottom } = await boxOf(panel)
  // The smallest of the four distances to the window's edges counts, so one check covers all
  // sides.
  expect(Math.min(left, top, WIDTH - right, HEIGHT - bottom)).toBeGreaterThanOrEqual(12)
}

/** The last row that is whole in the window. */
async function lastRowInView(): Promise<number> {
  const boxes = await Promise.all((await page.locator('.kit-mail-row').all()).map(boxOf))
  // Rows run downwards, so the last match is the lowest one. It is -1 if no row fits.
  return boxes.findLastIndex(({ bottom }) => bottom <= HEIGHT)
}

test('the menu of a row, of a selection and of the last row in view is the same', async () => {
  // Needs an open menu and closes it again, so the menu has to be opened anew before each call.
  const labels = async () => {
    await page.getByRole('menu').waitFor()
    const texts = await page.locator('.menu-row__label').allTextContents()
    const { left, top, right, bottom } = await boxOf(page.getByRole('menu'))
    expect(Math.min(left, top, WIDTH - right, HEIGHT - bottom)).toBeGreaterThanOrEqual(8)
    await press('Escape')
    // For two selected threads some labels have a count or a plural. Both are evened out here, so
    // that the lists can be compared.
    return texts.map((text) => text.replace(/ 2 threads| in/g, '').replace('replies', 'a reply'))
  }
  await row(1).click({ button: 'right' })
  const one = await labels()
  expect(one).toHaveLength(8)

  const last = await lastRowInView()
  await row(last).click({ button: 'right', position: { x: 400, y: 30 } })
  expect(await labels()).toEqual(one)

  // With two rows checked, the menu is opened by keys from one of them and so stands for the
  // selection.
  await row(1).getByRole('checkbox').check()
  await row(2).getByRole('checkbox').check()
  await row(2).focus()
  await press('Shift+F10')
  expect(await labels()).toEqual(one)
})

test('a change is undone from its notice by keys alone', async () => {
  await row(3).focus()
  await press('Shift+F10')
  await item('Mark unread').press('Enter')
  await expectBeside(notice(), row(3))
  expect(await hasFocus(row(3))).toBe(true)

  // The notice comes right before its row in the order of Tab, so one step back reaches Undo and
  // one step forward returns.
  await press('Shift+Tab')
  expect(await hasFocus(notice().getByRole('button', { name: 'Undo' }))).toBe(true)
  await press('Tab')
  expect(await hasFocus(row(3))).toBe(true)
  await press('Shift+Tab')
  await press('Enter')
  await notice().getByText('Reversed').waitFor()
  await expect.poll(() => hasFocus(notice().getByRole('button'))).toBe(true) // nothing else is left to press
  await press('Escape')
  await expect.poll(() => hasFocus(row(3))).toBe(true)
  expect(await notice().count()).toBe(0)
})

test('a panel follows its row, on whichever side there is room, and goes with it', async () => {
  const last = await lastRowInView()
  await row(last).click({ button: 'right' })
  await item('Mark unread').click()
  await expectBeside(notice(), row(last))
  // At the lower edge there is no room below the row, so the notice stands above it. Scrolling
  // moves the row up, and the notice has to change sides.
  expect((await boxOf(notice())).bottom).toBeLessThan((await boxOf(row(last))).top)
  await page.mouse.wheel(0, 300)
  await expect.poll(async () => (await boxOf(notice())).top > (await boxOf(row(last))).bottom).toBe(true)
  await expectBeside(notice(), row(last))

  await row(last).click({ button: 'right' })
  await item('Mark done').click()
  await page.getByText('Marked 1 thread done').waitFor()
  // The row has gone, and a notice must not stay behind without it. This undo is offered elsewhere
  // on the page.
  expect(await notice().count()).toBe(0)
  // Counted after the row has left, so a successful undo makes it one more.
  const count = await page.locator('.kit-mail-row').count()
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => page.locator('.kit-mail-row').count()).toBe(count + 1)
})

test('a task is written beside its row, and what was typed stays until it is stored', async () => {
  const form = page.getByRole('dialog')
  await row(2).focus()
  await press('Shift+F10')
  await item('New task').press('Enter')
  // For this title `createTask` in `made-up-changes.ts` returns null: nothing is stored, the form
  // shows an alert and keeps the text.
  await page.keyboard.type('gone') // no key is lost, and none reaches the list
  await expectBeside(form, row(2))
  await press('Enter')
  await form.getByRole('alert').waitFor()
  expect(await form.getByLabel('What has to happen').inputValue()).toBe('gone')

  await form.getByRole('button', { name: 'Add task' }).focus()
  // Tab on the last button goes round to the first, so the focus does not leave the form.
  await press('Tab')
  expect(await hasFocus(form.getByRole('button', { name: /^Close new task/ }))).toBe(true)
  await form.getByLabel('What has to happen').fill('Call Ana')
  await press('Enter')
  await notice().getByText('Added “Call Ana”').waitFor()
  // Once the task is stored the form is gone, and the focus has to be back on the row it was
  // opened from.
  await expect.poll(() => hasFocus(row(2))).toBe(true)
  await notice().getByRole('button', { name: 'Remove task' }).click()
  await notice().getByText('Task removed').waitFor()
})
