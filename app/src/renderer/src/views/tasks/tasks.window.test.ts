import { addDays, dueDay, localDay } from '@tolvane/core/days.ts'
import { reloadWithBusyEnd } from '@tolvane/testkit/busy-end.ts'
import { fillDisk } from '@tolvane/testkit/full-disk.ts'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TaskCountsView, TaskDetailView, TaskRowView } from '#shared/views/tasks.ts'

let app: TestApp
let page: Page

/** In the windows' time zone. */
let today: string
const openTasks = async () => {
  await page.evaluate(`location.hash = 'tasks'`)
  await page.reload()
  await page.locator('.task-row').first().waitFor()
}
const add = (title: string, more: object = {}) =>
  page.evaluate(`tolvane.createTask(${JSON.stringify({ title, ...more })})`)
const counts = () => page.evaluate<TaskCountsView>('tolvane.taskCounts()')
const stored = async (title: string) => {
  const tasks = await page.evaluate<TaskRowView[]>('tolvane.tasks()')
  const id = tasks.find((task) => task.title === title)?.id
  return page.evaluate<TaskDetailView>(`tolvane.taskDetail(${JSON.stringify(id)})`)
}
const row = (title: string) => page.locator('.task-row', { hasText: title })
const workspace = () => page.getByRole('dialog')
const openWorkspace = async (title: string) => {
  await row(title).getByRole('button').first().click()
  await workspace().getByRole('textbox', { name: 'Details' }).waitFor()
}
const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
const focused = () => page.locator(':focus').evaluate((element) => element.ariaLabel ?? element.textContent)

beforeEach(async () => {
  vi.stubEnv('TZ', 'America/New_York') // both processes take it from here
  today = localDay(new Date())
  app = new TestApp()
  await app.start()
  page = await app.mainPage()
})
afterEach(async () => {
  await app.end()
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

test('twenty tasks are worked off by keys, as fast as one can press', async () => {
  for (let place = 10; place < 35; place++) await add(`Task ${place}`)
  await openTasks()
  await page.evaluate(`
    lostKeys = 0
    addEventListener('keydown', ({ target }) => { if (target === document.body) lostKeys++ }, true)
  `)
  await row('Task 10').getByRole('button', { name: 'Done' }).focus()
  for (let done = 1; done <= 20; done++) await press('Enter')
  await expect.poll(() => page.locator('.task-row').count()).toBe(5)
  expect(await counts()).toMatchObject({ mine: 5, done: 20 })

  await press('Shift+Tab')
  expect(await focused()).toBe('Undo')
  await press('Enter')
  await row('Task 29').waitFor()
  await expect.poll(focused).toBe('Done')

  for (let done = 1; done <= 6; done++) await press('Enter')
  await page.getByText('No tasks yet').waitFor()
  await expect.poll(focused).toBe('Mine 0')
  expect(await page.evaluate('lostKeys')).toBe(0)
})

test('a task that comes in above moves none under the pointer', async () => {
  for (let place = 10; place < 20; place++) await add(`Task ${place}`)
  await openTasks()
  const top = async () => (await row('Task 15').boundingBox())?.y ?? Number.NaN
  await row('Task 15').getByRole('button', { name: 'Done' }).hover()
  const before = await top()
  await add('Call Ana', { dueAt: today })
  await page.evaluate(`dispatchEvent(new Event('tolvane:refresh'))`)
  await row('Call Ana').waitFor()
  await expect.poll(async () => Math.abs((await top()) - before)).toBeLessThan(1.5)
  await page.mouse.down()
  await page.mouse.up()
  await row('Task 15').waitFor({ state: 'detached' })
})

test('whoever finishes a task in its workspace goes on with the one that has its place', async () => {
  for (const title of ['Call Ana', 'Write the report', 'Pay the invoice']) await add(title)
  await openTasks()
  await row('Write the report').getByRole('button').first().press('Enter')
  await workspace().getByRole('button', { name: 'Mark done' }).waitFor()
  await press('Shift+Tab', 'Enter', 'Escape')
  await workspace().waitFor({ state: 'detached' })
  await expect.poll(() => page.locator('.task-row:focus').innerText()).toContain('Pay the invoice')
  expect(await counts()).toMatchObject({ mine: 2, done: 1 })

  await page.getByRole('button', { name: /^Done \d/ }).click()
  await row('Write the report').getByRole('button').first().press('Enter')
  await workspace().getByRole('button', { name: 'Reopen task' }).press('Enter')
  await workspace().getByText('Reopened “Write the report”.').waitFor()
  await press('Escape')
  await workspace().waitFor({ state: 'detached' })
  await expect.poll(focused).toBe('Done 0') // no task is left in its place
})

test('a task is handed over from its menu by keys, and the way back is near', async () => {
  await add('Call Ana')
  await add('Write the report')
  await openTasks()
  await row('Write the report').getByRole('button').first().focus()
  await press('Shift+F10', 'ArrowDown', 'Enter')
  await workspace().getByText('Hand it over').waitFor()
  await page.keyboard.type('Ben')
  await press('Enter')
  await page.getByText('Handed it to Ben').waitFor()
  await expect.poll(() => page.locator('.task-row').count()).toBe(1)
  await expect.poll(() => page.locator('.task-row:focus').count()).toBe(1)
  await press('Shift+Tab', 'Shift+Tab')
  expect(await focused()).toBe('Undo')
  await press('Enter')
  await row('Write the report').waitFor()
})

test('what was typed stays on screen while the store refuses it, and a note waits for its task', async () => {
  await add('Call Ana')
  await openTasks()
  await openWorkspace('Call Ana')
  const details = workspace().getByRole('textbox', { name: 'Details' })
  const note = workspace().getByLabel('New progress note')
  const makeRoom = fillDisk('setDetails')
  await details.fill('Before Friday')
  await press('Escape')
  await workspace().getByRole('alert').getByText('The disk is full.').waitFor()
  expect(await details.inputValue()).toBe('Before Friday')
  makeRoom()

  const makeRoomForNotes = fillDisk('addNote')
  await note.fill('She is away.')
  await press('Control+Enter')
  await workspace().getByRole('alert').getByText('The disk is full.').waitFor()
  await press('Escape')
  await workspace().waitFor({ state: 'detached' })
  expect(await stored('Call Ana')).toMatchObject({ details: 'Before Friday', notes: [] })
  makeRoomForNotes()

  await openWorkspace('Call Ana')
  expect(await note.inputValue()).toBe('She is away.')
  await note.focus()
  await press('Control+Enter', 'Control+Enter')
  await expect.poll(() => note.inputValue()).toBe('')
  expect((await stored('Call Ana')).notes).toHaveLength(1)

  await press('Escape')
  await workspace().waitFor({ state: 'detached' })
  fillDisk('create')
  await page.getByRole('button', { name: 'New task' }).click()
  await page.keyboard.type('Write the report')
  await press('Enter')
  await workspace().getByRole('alert').getByText('The disk is full.').waitFor()
  expect(await workspace().getByLabel('What has to happen').inputValue()).toBe('Write the report')
})

test('a description is stored when its view or the whole window goes in the middle of a word', async () => {
  await add('Call Ana')
  await openTasks()
  await openWorkspace('Call Ana')
  await workspace().getByRole('textbox', { name: 'Details' }).focus()
  await page.keyboard.type('Before Fri')
  await app.desktop.windows.all()[0]?.setHash('brief')
  await expect.poll(async () => (await stored('Call Ana')).details).toBe('Before Fri')

  await openTasks()
  await reloadWithBusyEnd(page)
  await openWorkspace('Call Ana')
  await workspace().getByRole('textbox', { name: 'Details' }).focus()
  await press('Control+End')
  await page.keyboard.type('day, or nev')
  const window = app.desktop.windows.all()[0]
  await Promise.all([window?.closed, window?.close()])
  app.desktop.lifecycle.launchAgain()
  page = await app.mainPage()
  expect(await stored('Call Ana')).toMatchObject({ details: 'Before Friday, or nev' })
})

test('a task is due on the same day everywhere, and a date that is half typed changes nothing', async () => {
  const evening = new Date()
  evening.setHours(21, 0, 0, 0) // tomorrow in UTC
  await add('Call Ana', { dueAt: evening.toISOString() })
  await openTasks()
  expect(await row('Call Ana').innerText()).toContain('today')
  await openWorkspace('Call Ana')
  const due = workspace().getByLabel('Due')
  const note = workspace().getByLabel('New progress note')
  const dueNow = async () => (await stored('Call Ana')).dueAt
  expect(await due.inputValue()).toBe(today)

  await due.focus()
  await press('Backspace')
  await note.focus()
  await workspace().getByRole('alert').waitFor()
  await press('Escape')
  await workspace().waitFor({ state: 'detached' })
  expect(await dueNow()).toBe(evening.toISOString())

  await openWorkspace('Call Ana')
  await due.fill(addDays(today, 1))
  await note.focus()
  await expect.poll(async () => dueDay((await dueNow()) ?? '')).toBe(addDays(today, 1))
  await due.focus()
  await press('Backspace', 'ArrowRight', 'Backspace', 'ArrowRight', 'Backspace', 'Escape')
  await workspace().waitFor({ state: 'detached' })
  expect(await dueNow()).toBeNull()
})
