import path from 'node:path'
import { addDays, localDay } from '@tolvane/core/days.ts'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'

const TASKS = 1000
const ROUNDS = 7
const KEYS = 20

export default {
  title: `The Tasks screen with ${TASKS.toLocaleString('en')} tasks`,
  async measure() {
    const app = new TestApp(path.join(import.meta.dirname, process.env.BUILT ?? '../app/dist'))
    try {
      await app.start()
      const page = await app.mainPage()
      await addTasks(page)
      return [await openFigure(page), await allRowsFigure(page), await keyFigure(page)]
    } finally {
      await app.end()
    }
  },
} satisfies Group

async function addTasks(page: Page): Promise<void> {
  const days = Array.from({ length: TASKS }, (_, place) => addDays(localDay(new Date()), (place % 90) - 20))
  await page.evaluate(`(async () => {
    for (const [place, dueAt] of ${JSON.stringify(days)}.entries()) {
      const details = place % 2 ? 'With the photographs and the signed delivery note.' : undefined
      await tolvane.createTask({ title: 'Answer the objection to surcharge ' + place, dueAt, details })
    }
  })()`)
}

/** From the click on the sidebar to the frame that shows the list. */
async function openFigure(page: Page): Promise<Figure> {
  const times: number[] = []
  while (times.length < ROUNDS) {
    await page.locator('[data-item=memory]').click()
    const time = timeUntil(page, `document.querySelector('.task-row')`)
    await page.locator('[data-item=tasks]').click()
    times.push(await time)
  }
  return { name: 'opening it', value: median(times), unit: 'ms', limit: 200 }
}

/** The same for the longest list that it shows. */
async function allRowsFigure(page: Page): Promise<Figure> {
  const times: number[] = []
  while (times.length < ROUNDS) {
    await page.getByRole('button', { name: /^Mine/ }).click()
    for (const rows of [200, 400, 800]) {
      await page.evaluate(`new Promise((resolve) => {
        const look = () => document.querySelectorAll('.task-row').length === ${rows} ? resolve() : requestAnimationFrame(look)
        look()
      })`)
      if (rows < 800) await page.getByRole('button', { name: 'Load more' }).click()
    }
    const time = timeUntil(page, `document.querySelectorAll('.task-row').length === ${TASKS}`)
    await page.getByRole('button', { name: 'Load more' }).click()
    times.push(await time)
  }
  return { name: 'all rows', value: median(times), unit: 'ms', limit: 200 }
}

async function keyFigure(page: Page): Promise<Figure> {
  await page.evaluate(`
    answered = []
    addEventListener('keydown', ({ timeStamp }) => {
      requestAnimationFrame(() => setTimeout(() => answered.push(performance.now() - timeStamp)))
    }, true)
  `)
  await page.locator('.task-row').first().getByText('Done').focus()
  for (let pressed = 0; pressed < KEYS; pressed++) await page.keyboard.press('Enter')
  const times = await page.evaluate<number[]>('answered')
  return {
    name: '“Done” by key among all rows, until the next has the focus, the slowest',
    value: Math.max(...times),
    unit: 'ms',
    limit: 100,
  }
}

function timeUntil(page: Page, isThere: string): Promise<number> {
  return page.evaluate(`new Promise((resolve) => {
    let startedAt = Infinity
    addEventListener('click', ({ timeStamp }) => { startedAt = timeStamp }, { capture: true, once: true })
    const look = () => {
      if (startedAt < Infinity && ${isThere}) requestAnimationFrame(() => resolve(performance.now() - startedAt))
      else requestAnimationFrame(look)
    }
    look()
  })`)
}
