import path from 'node:path'
import { addDays, localDay } from '@tolvane/core/days.ts'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'

const MONTH_ENTRIES = 300
const TRAY_ENTRIES = 100
const ROUNDS = 7

/** In the page: a month's days, and whether others have come in their place and had time to be drawn. */
const GRID = `document.querySelector('.calendar-grid')`
const IS_DRAWN = `${GRID} && ${GRID} !== window.lastGrid && ++window.framesOfGrid > 3`

export default {
  title: `A calendar with ${MONTH_ENTRIES} entries a month`,
  async measure() {
    const app = new TestApp(path.join(import.meta.dirname, '../app/dist'))
    try {
      await app.start()
      const page = await app.mainPage()
      await addTasks(page)
      await page.evaluate(`location.hash = 'cal'`)
      await page.reload()
      await page.locator('.calendar-card').first().waitFor()
      return [await monthFigure(page), await dragFigure(page)]
    } finally {
      await app.end()
    }
  },
} satisfies Group

/** On the six weeks around this month and the next, late ones, and some without a date. */
async function addTasks(page: Page): Promise<void> {
  const today = localDay(new Date())
  const days = Array.from({ length: (MONTH_ENTRIES * 75) / 42 }, (_, place) => addDays(today, (place % 75) - 15))
  const late = Array.from({ length: TRAY_ENTRIES }, () => addDays(today, -60))
  const dues = [...days, ...late, ...late.map(() => undefined)]
  await page.evaluate(`(async () => {
    for (const [place, dueAt] of ${JSON.stringify(dues)}.entries()) {
      await tolvane.createTask({ title: 'Answer the objection to surcharge ' + place, dueAt: dueAt ?? undefined })
    }
  })()`)
}

/** From one month to the next and back. A frame that takes long is the one in which the month is drawn. */
async function monthFigure(page: Page): Promise<Figure> {
  const times: number[] = []
  while (times.length < ROUNDS) {
    for (const title of ['Next month', 'Previous month']) {
      await page.waitForTimeout(300) // until the last one stands still
      await page.evaluate(`Object.assign(window, { lastGrid: ${GRID}, framesOfGrid: 0 })`)
      const frames = framesUntil(page, IS_DRAWN)
      await page.evaluate(`document.querySelector('[title="${title}"]').click()`)
      times.push((await frames).at(-1) ?? Number.NaN)
    }
  }
  return { name: 'the longest frame while a month is drawn', value: median(times), unit: 'ms', limit: 34 }
}

/** Over every day of a week, there and back. */
async function dragFigure(page: Page): Promise<Figure> {
  await page.locator('.planning-rail .calendar-card').first().hover()
  await page.mouse.down()
  const frames = framesUntil(page, `window.isOver`)
  const days = await page.locator('.calendar-day').all()
  for (const day of [...days.slice(7, 14), ...days.slice(0, 7).reverse()]) {
    const { x, y } = (await day.boundingBox()) ?? { x: 0, y: 0 }
    await page.mouse.move(x + 60, y + 60, { steps: 5 })
  }
  await page.evaluate(`window.isOver = true`)
  const times = await frames
  await page.keyboard.press('Escape')
  await page.mouse.up()
  const value = times[Math.floor(times.length * 0.95)] ?? Number.NaN
  return { name: 'a frame while a card is dragged, 95 of 100', value, unit: 'ms', limit: 20 }
}

/** How long each frame takes until then, the shortest first. */
function framesUntil(page: Page, end: string): Promise<number[]> {
  return page.evaluate(`new Promise((resolve) => {
    const times = []
    let last = performance.now()
    const look = (now) => {
      times.push(now - last)
      last = now
      if (${end}) resolve(times.sort((a, b) => a - b))
      else requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })`)
}
