import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'

const app = new TestApp()
let page: Page

beforeAll(async () => {
  await app.start()
  page = await app.mainPage()
  await page.locator('[data-item=mail]').waitFor()
})
afterAll(() => app.end())

const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
const focused = () =>
  page.locator(':focus').evaluate((element) => element.getAttribute('aria-label') ?? element.textContent)
const rows = () => page.locator('.app-sidebar__row').allTextContents()
const sections = () =>
  page
    .locator('aside')
    .getByRole('region')
    .evaluateAll((all) => all.map((at) => at.ariaLabel))

/** With the mouse, as a person does it. */
async function drag(from: string, to: string): Promise<void> {
  await page.locator(from).hover()
  await page.mouse.down()
  await page.locator(to).hover()
  await page.locator(to).hover({ position: { x: 20, y: 12 } }) // the first move over it only enters it
  await page.mouse.up()
}

test('a row is dragged onto another, and Undo brings it back', async () => {
  const before = await rows()
  await drag('[data-item=tasks]', '[data-item=brief]')
  await expect.poll(rows).toEqual(['Mail mirror', 'Tasks', ...before.filter((row) => !/Mail|Tasks/.test(row))])
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(rows).toEqual(before)
})

test('a section is dragged onto another, and stays there', async () => {
  const before = await sections()
  await drag('[data-section=awaiting]', '[data-section=views]')
  await expect.poll(sections).toEqual(before.toReversed())
  await page.reload()
  await expect.poll(sections).toEqual(before.toReversed())
})

test('a row and a section are moved and brought back by keys alone', async () => {
  for (const [thing, name, list] of [
    [page.locator('[data-item=mail]'), 'Mail mirror', rows],
    [page.getByRole('button', { name: 'Collapse Triage queues section' }), 'Collapse Triage queues section', sections],
  ] as const) {
    const before = await list()
    await thing.focus()
    await press('Alt+ArrowDown')
    await expect.poll(list).not.toEqual(before)
    expect(await focused()).toBe(name)
    await tabTo('Undo')
    await press('Enter')
    await expect.poll(list).toEqual(before)
    await expect.poll(focused).toBe(name)
  }
})

test('a row is renamed and hidden by keys alone', async () => {
  await page.locator('[data-item=cal]').focus()
  await press('Shift+F10', 'ArrowDown', 'Enter')
  await expect.poll(focused).toBe('Row name')
  await page.keyboard.type('Due dates')
  await press('Enter')
  await expect.poll(focused).toBe('Due dates')
  await press('Shift+F10', 'ArrowDown', 'ArrowDown', 'Enter')
  await expect.poll(rows).not.toContain('Due dates')
  await expect.poll(focused).toBe('Tasks') // the row that is now the last
})

test('a press on a heading leaves the menu open, and one beside it closes it', async () => {
  const options = page.getByRole('button', { name: 'Views options' })
  await options.click()
  await page.getByText('Section options').click()
  expect(await page.getByRole('menu').count()).toBe(1)
  await press('ArrowDown')
  expect(await focused()).toContain('Manual order')
  await options.click()
  expect(await page.getByRole('menu').count()).toBe(0)
  await options.click()
  await page.getByRole('heading').first().click()
  expect(await page.getByRole('menu').count()).toBe(0)
})

test('text in a name field is selected with the mouse, which does not drag the row', async () => {
  await page.locator('[data-item=board]').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Rename…' }).click()
  const field = page.getByRole('textbox', { name: 'Row name' })
  const { x = 0, y = 0 } = (await field.boundingBox()) ?? {}
  await page.mouse.click(x + 60, y + 10) // the whole name was selected
  await page.mouse.move(x + 2, y + 10)
  await page.mouse.down()
  await page.mouse.move(x + 22, y + 10, { steps: 4 })
  await page.mouse.up()
  await page.keyboard.type('Cup')
  await press('Enter')
  await expect.poll(rows).toContainEqual(expect.stringMatching(/^Cup[a-z]+d$/))
})

/** Walks on with Tab until the control has the focus. */
async function tabTo(name: string): Promise<void> {
  for (let stops = 0; stops < 40; stops++) {
    if ((await focused()) === name) return
    await press('Tab')
  }
  throw new Error(`Tab doesn't lead to "${name}".`)
}
