/*
 * Tests how layers, dialogs and context menus handle the focus, the Escape key and the edges of
 * the window, in a real browser page. All tests share the page, which gets its size back and is
 * reloaded before each one; each then picks its part by the button of that name. Focus is polled
 * by the text of the focused control, since it may move a moment after the key.
 */
import { openPage } from '@tolvane/testkit/open-page.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'

const WIDTH = 1000
const HEIGHT = 700

let page: Page

beforeAll(async () => {
  page = await openPage(import.meta.dirname)
})
afterAll(() => page.context().browser()?.close())
beforeEach(async () => {
  await page.setViewportSize({ width: WIDTH, height: HEIGHT })
  await page.reload()
})

const show = (part: string) => page.getByRole('button', { name: part, exact: true }).click()
const press = (key: string) => page.keyboard.press(key)
/**
 * An element is inert through its ancestors too, so the search goes upwards from the element
 * itself.
 */
const isInert = (selector: string) => page.locator(selector).evaluate((element) => element.closest('[inert]') !== null)

/** What the focused control says, once it is the expected one. */
async function expectFocus(text: string): Promise<void> {
  await expect.poll(() => page.locator(':focus').textContent()).toBe(text)
}

test('three layers are opened, walked through and left with the keyboard alone', async () => {
  await show('Layers')
  const openers = ['Three layers', 'Open layer 2', 'Open layer 3']
  await page.getByRole('button', { name: 'Three layers' }).focus()
  // Each round opens one layer: Enter on the opener puts the focus on the close button, and Tab
  // leads to the opener of the next layer, or in the last one to "Has a menu".
  for (const opener of openers) {
    await expectFocus(opener)
    await press('Enter')
    await expectFocus('✕')
    await press('Tab')
  }
  await expectFocus('Has a menu') // the last stop of the uppermost layer
  // The focus goes round within the uppermost layer, from the last stop to the first and back.
  await press('Tab')
  await expectFocus('✕')
  await press('Shift+Tab')
  await expectFocus('Has a menu')

  await press('Shift+F10')
  await page.getByRole('menu').waitFor()
  await press('Escape') // the menu's, not the layer's
  await expectFocus('Has a menu')
  expect(await page.getByRole('dialog').count()).toBe(1) // the others are hidden from assistive technology
  // The role query leaves out what is hidden from assistive technology, the plain selector
  // doesn't. One against three shows that the lower layers are still there.
  expect(await page.locator('[role=dialog]').count()).toBe(3)

  // Going back, layer 3 closes first, and each Escape returns the focus to the control that opened
  // that layer. The page behind stays inert until the last one is gone.
  for (const opener of openers.toReversed()) {
    expect(await isInert('#root')).toBe(true)
    await press('Escape')
    await expectFocus(opener)
  }
  expect(await page.locator('[inert]').count()).toBe(0)
  expect(await isInert('#root')).toBe(false)
})

test('a press beside a dialog that refuses to close leaves the keyboard in it', async () => {
  await show('Layers')
  await show('Won’t close at first')
  await expectFocus('✕')
  // A point near the corner of the window, outside the dialog. The first try to close brings the
  // alert; the Escape after it works only if the focus is still inside.
  await page.mouse.click(5, 5)
  await page.getByRole('alert').waitFor()
  await press('Escape')
  await expectFocus('Won’t close at first')
})

test('a field that takes the focus itself is not mistaken for the opener', async () => {
  await show('Layers')
  await show('New task')
  // Typed without clicking the field first, so the text arrives only if the field has taken the
  // focus.
  await page.keyboard.type('Call Ana')
  await expect.poll(() => page.getByLabel('Title').inputValue()).toBe('Call Ana')
  await show('Create task')
  await expectFocus('New task')
})

test.each(['top left', 'top right', 'bottom left', 'bottom right'])(
  'a context menu at the %s corner lies in the window',
  async (corner) => {
    await show('Menus')
    const button = page.locator(`[data-corner="${corner}"]`)
    await button.click({ button: 'right' })
    const menu = page.getByRole('menu')
    await expect.poll(() => menu.evaluate((element) => element.matches(':focus-within'))).toBe(true)
    // Without a box the zeros stand in, and they fail the next check, so a missing menu can't
    // pass.
    const { x, y, width, height } = (await menu.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
    // The menu keeps 8 pixels from each edge: in a window of 1000 by 700 it has to end by 992 and
    // 692.
    expect(Math.min(x, y)).toBeGreaterThanOrEqual(8)
    expect(x + width).toBeLessThanOrEqual(WIDTH - 8)
    expect(y + height).toBeLessThanOrEqual(HEIGHT - 8)
    await press('Escape')
    await expect.poll(() => button.evaluate((element) => element === element.ownerDocument.activeElement)).toBe(true)
  },
)

test('in a low window the menu scrolls, and its cursor stays in sight', async () => {
  await page.setViewportSize({ width: WIDTH, height: 200 })
  await show('Menus')
  await page.locator('[data-corner="top left"]').click({ button: 'right' })
  // Jumps to the last entry, which in a window 200 high has to be scrolled into sight. A missing
  // box would count as 0 and fail the first comparison.
  await press('End')
  const { y = 0, height = 0 } = (await page.getByRole('menuitem', { name: 'Hide thread' }).boundingBox()) ?? {}
  expect(y).toBeGreaterThan(0)
  expect(y + height).toBeLessThanOrEqual(200)
  await press('Enter')
  await page.getByText('Chosen: Hide thread').waitFor()
})
