/*
 * Starts the built application, creates 1,000 tasks through its bridge and measures two things on
 * the Tasks screen: opening it from the sidebar, and working through the list by key. The order
 * matters, because keyFigure loads the whole list and completes tasks, while openFigure needs the
 * screen as it first opens and leaves it open for the keys.
 */
import path from 'node:path'
import { addDays, localDay } from '@tolvane/core/days.ts'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'

const TASKS = 1000
const ROUNDS = 7
const KEYS = 20
const BETWEEN_KEYS_MS = 80 // as fast as one can press

export default {
  title: `The Tasks screen with ${TASKS.toLocaleString('en')} tasks`,
  async measure() {
    const app = new TestApp(path.join(import.meta.dirname, '../app/dist'))
    try {
      await app.start()
      const page = await app.mainPage()
      await addTasks(page)
      return [await openFigure(page), await keyFigure(page)]
    } finally {
      await app.end()
    }
  },
} satisfies Group

async function addTasks(page: Page): Promise<void> {
  // The due days run from 20 days ago to 69 days ahead and then repeat: place 0 is 20 days
  // overdue, place 20 is due today, and place 90 begins again.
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
    // Leaves the Tasks screen first, so that the next click has to open it anew. This click comes
    // before the listener below, which takes just one.
    await page.locator('[data-item=memory]').click()
    // Not awaited yet, because it resolves only after the click that follows. Once a row exists it
    // waits for one more frame before it takes the time.
    const time = page.evaluate<number>(`new Promise((resolve) => {
      addEventListener('click', ({ timeStamp }) => {
        const look = () => {
          const isThere = document.querySelector('.task-row') !== null
          requestAnimationFrame(isThere ? () => resolve(performance.now() - timeStamp) : look)
        }
        look()
      }, { capture: true, once: true })
    })`)
    await page.locator('[data-item=tasks]').click()
    times.push(await time)
  }
  return { name: 'opening it', value: median(times), unit: 'ms', limit: 200 }
}

/** Each takes a task off the longest list that the screen shows, and the next one has the focus. */
async function keyFigure(page: Page): Promise<Figure> {
  const rows = page.locator('.task-row')
  // The list grows by a part with each click. The inner loop waits until the count has changed, so
  // that one part is not asked for twice.
  for (let count = await rows.count(); count < TASKS; count = await rows.count()) {
    await page.getByRole('button', { name: 'Load more' }).click()
    while ((await rows.count()) === count) await page.waitForTimeout(50)
  }
  // The timer inside the frame callback runs after that frame's work, so the time covers the
  // handling of the key and the drawing.
  await page.evaluate(`
    answered = []
    addEventListener('keydown', ({ timeStamp }) => {
      requestAnimationFrame(() => setTimeout(() => answered.push(performance.now() - timeStamp)))
    }, true)
  `)
  // The focus is set by hand just once. From then on each Enter relies on the screen to move it to
  // the next row's button.
  await rows.first().getByText('Done').focus()
  for (let pressed = 0; pressed < KEYS; pressed++) {
    await page.keyboard.press('Enter')
    await page.waitForTimeout(BETWEEN_KEYS_MS)
  }
  const times = await page.evaluate<number[]>('answered')
  return { name: '“Done” by key among 1,000 rows', value: median(times), unit: 'ms', limit: 100 }
}
