import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'
import { onFullQueue } from './full-queue.ts'
import { scrollFigure } from './scroll-time.ts'

const ROUNDS = 20
const REPEAT_MS = 33 // as a held key comes: faster ones would keep the window from drawing

export default {
  title: 'Triage with 1,000 rows and 500 drafts',
  measure: () =>
    onFullQueue(async (page) => [...(await keyFigures(page)), await scrollFigure(page, 'a frame while scrolling')]),
} satisfies Group

/** From a key to the frame in which the next row has the focus. After each Done the queue is read again meanwhile. */
async function keyFigures(page: Page): Promise<Figure[]> {
  await page.evaluate(`
    answered = []
    addEventListener('keydown', ({ key, timeStamp }) => {
      if (key === 'j') requestAnimationFrame(() => setTimeout(() => answered.push(performance.now() - timeStamp)))
    }, true)
  `)
  const times = async (...keys: readonly string[]) => {
    await page.evaluate('answered = []')
    for (let round = 0; round < ROUNDS; round++) {
      for (const key of keys) {
        await page.keyboard.press(key)
        await page.waitForTimeout(REPEAT_MS)
      }
    }
    return page.evaluate<number[]>('answered')
  }
  const still = median(await times('j'))
  const reading = Math.max(...(await times('d', 'j', 'k', 'j', 'k', 'j')))
  return [
    { name: 'a key, until the next row has the focus', value: still, unit: 'ms', limit: 50 },
    { name: 'the slowest while the queue is read again', value: reading, unit: 'ms', limit: 50 },
  ]
}
