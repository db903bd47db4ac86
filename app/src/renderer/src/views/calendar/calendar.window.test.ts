import { addDays, dueDay, localDay } from '@tolvane/core/days.ts'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { calendarTitle, formatDay } from './calendar-model.ts'

let app: TestApp
let page: Page

const start = async () => {
  app = new TestApp()
  await app.start()
  page = await app.mainPage()
}
const openCalendar = async () => {
  await page.evaluate(`location.hash = 'cal'`)
  await page.reload()
  await page.locator('.calendar-day').first().waitFor()
}
/** From today's month to the one of a later day. */
const leafTo = async (on: string) => {
  const months = ([year, month]: string[]) => Number(year) * 12 + Number(month)
  const ahead = months(on.split('-')) - months(localDay(new Date()).split('-'))
  for (let month = 1; month <= ahead; month++) await page.getByRole('button', { name: 'Next' }).click()
  await page.getByText(calendarTitle(on, 'month')).waitFor()
}
const add = (title: string, dueAt?: string) => page.evaluate(`tolvane.createTask(${JSON.stringify({ title, dueAt })})`)
const day = (on: string) => page.getByRole('group', { name: formatDay(on) })
const card = (title: string) => page.getByRole('button', { name: title })
const cards = (on: string) => day(on).locator('.calendar-card__title').allTextContents()
const focused = () => page.locator(':focus').evaluate((element) => element.ariaLabel ?? element.textContent)
/** What the store has. */
const dueDays = async () => {
  const tasks = await page.evaluate<{ title: string; dueAt: string | null }[]>('tolvane.tasks()')
  return Object.fromEntries(tasks.map(({ title, dueAt }) => [title, dueDay(dueAt ?? '')]))
}

afterEach(async () => {
  await app.end()
  vi.unstubAllEnvs()
})

describe.each(['America/New_York', 'Europe/Berlin', 'Pacific/Auckland'])('in %s', (timeZone) => {
  test('tasks are planned over the next change of the clocks', async () => {
    vi.stubEnv('TZ', timeZone) // both processes take it from here
    await start()
    const change = nextClockChange()
    const [before, after] = [addDays(change, -1), addDays(change, 1)]
    const [year, month, date] = before.split('-').map(Number)
    const evening = new Date(year, month - 1, date, 21, 30)
    await add('Call Ana', evening.toISOString())
    await add('Write the report')
    await add('Pay the invoice', before)
    await openCalendar()
    await leafTo(change)

    await card('Call Ana').dragTo(day(after))
    await expect.poll(dueDays).toMatchObject({ 'Call Ana': after })
    expect(await card('Call Ana').innerText()).toContain('09:30 PM')
    await card('Write the report').dragTo(day(change))
    await card('Pay the invoice').press('p')
    await day(after).getByRole('button', { name: 'Plan the selected item' }).press('Enter')
    const planned = { 'Call Ana': after, 'Write the report': change, 'Pay the invoice': after }
    await expect.poll(dueDays).toEqual(planned)

    await openCalendar() // it begins today
    await leafTo(change)
    expect([await cards(before), await cards(change), await cards(after)]).toEqual([
      [],
      ['Write the report'],
      ['Pay the invoice', 'Call Ana'],
    ])
    await card('Call Ana').click()
    await expect.poll(() => page.getByRole('dialog').getByLabel('Due').inputValue()).toBe(after)
  })
})

describe('while somebody works', () => {
  const today = localDay(new Date())
  const tomorrow = addDays(today, 1)
  beforeEach(start)

  test('a card stays in the hand that drags it, and then planning is over', async () => {
    await add('Call Ana')
    await add('Write the report')
    await openCalendar()
    await card('Call Ana').hover()
    await page.mouse.down()
    await day(today).hover()
    await day(tomorrow).hover()
    await page.evaluate(`tolvane.tasks().then((tasks) =>
      tolvane.completeTask(tasks.find(({ title }) => title === 'Call Ana').id))`)
    await page.evaluate(`dispatchEvent(new Event('tolvane:refresh'))`)
    await page.locator('[data-item=tasks]', { hasText: '1' }).waitFor()
    await page.evaluate(`tolvane.taskCounts().then(() => new Promise(requestAnimationFrame))`) // the calendar asked before
    expect(await card('Call Ana').count()).toBe(1)
    await page.getByRole('heading', { name: 'Calendar' }).hover()
    await page.mouse.up()
    await expect.poll(() => card('Call Ana').count()).toBe(0)
    await day(tomorrow).locator('.calendar-day__body').click()
    await page.getByRole('dialog', { name: 'New task' }).waitFor()
  })

  test('by keys the way back is near, and the focus stays among the days', async () => {
    await add('Call Ana')
    await openCalendar()
    const plan = async (on: string) => {
      await card('Call Ana').press('p')
      await day(on).getByRole('button', { name: 'Plan the selected item' }).press('Enter')
      await page.getByText(`Moved “Call Ana” to ${formatDay(on)}.`).waitFor()
      await page.keyboard.press('Shift+Tab')
      expect(await focused()).toBe('Undo')
    }
    await plan(tomorrow)
    await page.keyboard.press('Tab')
    await page.keyboard.press('Shift+Tab')
    expect(await focused()).not.toBe('Undo') // whoever goes on gets on
    await plan(today)
    await page.keyboard.press('Enter')
    await expect.poll(dueDays).toEqual({ 'Call Ana': tomorrow })
    await expect.poll(focused).toBe(`Add task on ${formatDay(today)}`)

    await card('Call Ana').press('Enter')
    await page.getByRole('button', { name: 'Mark done' }).press('Enter')
    await page.getByText('Completed “Call Ana”.').waitFor()
    await page.keyboard.press('Escape')
    await expect.poll(focused).toBe(`Add task on ${formatDay(addDays(tomorrow, 1))}`) // what comes after the card
  })

  test('whoever leafs through the months keeps the buttons under the pointer', async () => {
    await add('Call Ana', today)
    await openCalendar()
    const next = page.getByRole('button', { name: 'Next' })
    await day(tomorrow).scrollIntoViewIfNeeded()
    const { x, y } = (await next.boundingBox()) ?? { x: 0, y: 0 }
    for (let month = 1; month <= 10; month++) await page.mouse.click(x + 5, y + 5)
    const inTenMonths = new Date(new Date().getFullYear(), new Date().getMonth() + 10)
    await page.getByText(`${calendarTitle(localDay(inTenMonths), 'month')} · 0 visible`).waitFor()
    expect(await next.boundingBox()).toMatchObject({ x, y })
  })
})

/** The first day on which the clock is not what it was at noon the day before. */
function nextClockChange(): string {
  const noon = new Date()
  noon.setHours(12, 0, 0, 0)
  const offset = noon.getTimezoneOffset()
  while (noon.getTimezoneOffset() === offset) noon.setDate(noon.getDate() + 1)
  return localDay(noon)
}
