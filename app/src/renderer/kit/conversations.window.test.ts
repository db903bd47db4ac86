/*
 * Tests the long conversation list in a real browser page, where layout, scrolling and focus can
 * be measured. The list builds only the rows near the view, so much of this checks that rows are
 * there in time and that the keyboard still finds its way. The rest covers dragging, tick boxes,
 * tags by width and the header menus. One page serves all tests, with its size set and the page
 * reloaded before each.
 */
import { openPage } from '@tolvane/testkit/open-page.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'

let page: Page

beforeAll(async () => {
  page = await openPage(import.meta.dirname)
})
afterAll(() => page.context().browser()?.close())
beforeEach(async () => {
  // The size is set anew each time because one test narrows the window, and a reload alone would
  // leave it narrow.
  await page.setViewportSize({ width: 1300, height: 1800 })
  await page.reload()
  await page.getByRole('button', { name: 'Conversations', exact: true }).click()
})

/**
 * The page holds more than one pane. These helpers look into the first, and the test about folders
 * takes the second.
 */
const pane = () => page.locator('.kit-pane').first()
const list = () => pane().locator('.conversation-list')
const rows = () => list().locator('.inbox-conversation')
const openers = () => rows().locator('button')
const focused = () => page.locator(':focus')
const press = (key: string) => page.keyboard.press(key)
const scrollTop = () => list().evaluate((element) => element.scrollTop)

test('however far it is scrolled, no frame is painted without its rows', async () => {
  // The whole loop runs inside the page, since a round trip to the test for each step would let
  // frames pass unseen.
  const bare = await list().evaluate(async (element) => {
    const { requestAnimationFrame } = element.ownerDocument.defaultView
    // Filled means that some row reaches the upper edge of the list and some row the lower one. A
    // gap at either end makes it false.
    const isFilled = () => {
      const { top, bottom } = element.getBoundingClientRect()
      const built = [...element.querySelectorAll('article')].map((row) => row.getBoundingClientRect())
      return built.some((row) => row.top <= top) && built.some((row) => row.bottom >= bottom)
    }
    const found: number[] = []
    // Small steps, far jumps, a way back and a position far past the end, which the browser cuts
    // to the last possible one.
    for (const top of [30, 500, 7000, 4000, 999_999, 0]) {
      element.scrollTop = top
      await new Promise(requestAnimationFrame) // the scroll event has been heard, and the frame is about to be painted
      if (!isFilled()) found.push(top)
    }
    return found
  })
  expect(bare).toEqual([])
  // Without this limit a list that simply builds all of its rows would pass as well.
  expect(await rows().count()).toBeLessThan(30)
})

test('Tab goes to the first row in view, however far the list was scrolled', async () => {
  const listTop = (await list().boundingBox())?.y ?? 0
  // Once from the list itself, and once from a row that the scrolling then carries out of view.
  for (const start of [list(), openers().nth(2)]) {
    await list().evaluate((element) => element.scrollTo(0, 0))
    await start.focus()
    await list().evaluate((element) => element.scrollTo(0, 3010))
    await list().locator('article[style*="3040px"]').waitFor()
    await press('Tab')
    // The row placed at 3040 in a list scrolled to 3010 sits 30 below the upper edge. The scroll
    // position checked next shows that Tab moved the focus without moving the list.
    expect((await list().locator('article:focus-within').boundingBox())?.y).toBe(listTop + 30)
    expect(await scrollTop()).toBe(3010)
  }
})

test('the keys go on scrolling when the focused row is out of sight, and Shift+Tab goes back to it', async () => {
  await openers().nth(2).focus()
  for (let pages = 1; pages <= 3; pages++) {
    const before = await scrollTop()
    // Not awaited here: the listener has to be waiting before the key is pressed, and awaiting it
    // first would block for a scroll that hasn't begun.
    const end = list().evaluate(
      (element) =>
        new Promise<void>((resolve) => element.addEventListener('scrollend', () => resolve(), { once: true })),
    )
    await press('PageDown')
    await end
    expect(await scrollTop()).toBeGreaterThan(before + 300)
  }
  // From the opener of the third row the previous stop is that row's tick box, so the list has to
  // return near its top.
  await press('Shift+Tab')
  await expect.poll(scrollTop).toBeLessThan(100)
  expect(await focused().getAttribute('type')).toBe('checkbox')
})

test('a hidden list keeps its rows, and fills the place that it comes back to', async () => {
  await list().evaluate((element) => element.scrollTo(0, 3000))
  // Waits until the rows from the top have been replaced; texts read earlier could still be those
  // of the old position.
  await expect.poll(() => openers().first().textContent()).not.toContain('Bartholomew')
  const before = await openers().allTextContents()
  await pane().evaluate((element) => element.style.setProperty('display', 'none'))
  await page.evaluate('new Promise(requestAnimationFrame)')
  expect(await openers().allTextContents()).toEqual(before)
  // Replaces the whole style attribute, so the hiding goes away in the same step as the new height
  // arrives.
  await pane().evaluate((element) => element.setAttribute('style', 'height: 1200px'))
  await expect.poll(() => rows().count()).toBeGreaterThan(before.length + 10)
})

test('a dragged row takes all ticked ones with it only when it is ticked itself', async () => {
  const ids = await openers().evaluateAll((buttons) => buttons.map((button) => button.getAttribute('data-thread-id')))
  const place = page.locator('.kit-drop')
  await rows().nth(6).locator('label').click()
  await rows().nth(3).locator('label').click()
  await openers().nth(3).dragTo(place)
  // The ids come in the order of ticking, 6 before 3, and not in the order of the list. The
  // grabbed row doesn't move to the front.
  expect(await place.textContent()).toBe(`Dropped here: ${ids[6]}, ${ids[3]}`)
  await openers().nth(1).dragTo(place)
  expect(await place.textContent()).toBe(`Dropped here: ${ids[1]}`)
  // Two boxes were ticked before; after an unticked row has been dragged, one is.
  expect(await list().locator(':checked').count()).toBe(1)
})

test('a box shows when it can be of use: under the pointer, with the focus, and while any is ticked', async () => {
  // Gives the positions of the visible boxes. With opacityProperty a box that is fully transparent
  // counts as hidden, though it still takes up its place.
  const shown = () =>
    list()
      .locator('input')
      .evaluateAll((boxes) =>
        boxes.flatMap((box, index) => (box.checkVisibility({ opacityProperty: true }) ? [index] : [])),
      )
  expect(await shown()).toEqual([])
  await rows().nth(4).hover()
  await openers().nth(2).focus()
  expect(await shown()).toEqual([2, 4])
  // Moves from the opener of row 2 to the box of the same row, and Space ticks it. From then on
  // each built row shows its box.
  await press('Shift+Tab')
  await press('Space')
  expect((await shown()).length).toBe(await rows().count())
})

// The widths sit on the edges: one pixel less than 546 costs the draft tag, and at 440 the vendor
// tag is gone too.
test.each([
  [546, ['status', 'branch', 'vendor', 'draft']],
  [545, ['status', 'branch', 'vendor']],
  [440, ['status', 'branch']],
])('a row that is %i px wide has the tags %j', async (width, kinds) => {
  const opener = openers().first()
  // The width that counts is the opener's, but only the pane can be set. If the opener measured
  // 400, 146 would be missing for 546 and the pane would grow by that much. The check that follows
  // makes sure that the pixels arrived.
  const missing = await opener.evaluate((element, wanted) => wanted - element.clientWidth, width)
  await pane().evaluate((element, by) => element.style.setProperty('width', `${element.offsetWidth + by}px`), missing)
  expect(await opener.evaluate((element) => element.clientWidth)).toBe(width)
  const tags = await opener
    .locator('[data-kind]')
    .evaluateAll((all) => all.filter((tag) => tag.checkVisibility()).map((tag) => tag.getAttribute('data-kind')))
  expect(tags).toEqual(kinds)
})

test('a menu of the header is walked through, picked from and left with the keyboard', async () => {
  // Listens on the window, where a key arrives only if nothing on the way stopped it, and leaves
  // the key's name in the page as a trace.
  await page.evaluate("addEventListener('keydown', ({ key }) => document.body.append('Heard ' + key))")
  const sort = pane().locator('.inbox-header-menu__button').nth(1)
  const expectFocus = (text: string) => expect.poll(() => focused().textContent()).toContain(text)
  await sort.focus()
  await press('Enter')
  await expectFocus('Newest')
  // The cursor wraps: up from the first entry leads to the last. Of the two steps down, one
  // returns to "Newest" and the other reaches "Oldest".
  await press('ArrowUp')
  await expectFocus('No attachments first')
  await press('ArrowDown')
  await press('ArrowDown')
  await press('Enter')
  await expectFocus('Oldest')
  expect(await page.getByRole('menu').count()).toBe(0)

  await press('Enter')
  await press('Escape')
  await expectFocus('Oldest')
  expect(await page.getByText('Heard Escape').count()).toBe(0) // it would leave the view behind the menu too

  await press('Enter')
  // Tab closes the menu and goes on to the list behind the header, instead of handing the focus
  // back to the button as Escape does.
  await press('Tab')
  expect(await focused().getAttribute('aria-label')).toBe('Scrollable conversations')
  expect(await page.getByRole('menu').count()).toBe(0)
})

test('a press elsewhere closes the menu, one on its heading does not', async () => {
  const filter = pane().getByRole('button', { name: 'Filter' })
  await filter.click()
  await page.getByText('AI-tracked', { exact: true }).click()
  expect(await page.getByRole('menu').count()).toBe(1)
  await pane().getByLabel('Search mail').click()
  expect(await page.getByRole('menu').count()).toBe(0)
  expect(await focused().getAttribute('aria-label')).toBe('Search mail')
  await filter.click()
  // The second click must leave the menu closed; if the press closed it and the click opened it
  // again, one would be counted here.
  await filter.click()
  expect(await page.getByRole('menu').count()).toBe(0)
})

test('the way back to the folders depends on the room', async () => {
  // The name is matched in part, so both spellings are found, and a single entry in the result
  // means that just one such button is offered at that width.
  const folders = async () => page.locator('.kit-pane').nth(1).getByRole('button', { name: 'Folders' }).allInnerTexts()
  expect(await folders()).toEqual(['Folders'])
  await page.setViewportSize({ width: 860, height: 1800 })
  expect(await folders()).toEqual(['‹ Folders'])
})
