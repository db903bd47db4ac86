import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'
import { onFullQueue } from './full-queue.ts'
import { scrollFigure } from './scroll-time.ts'

const ROUNDS = 20
/** Of faster ones the engine says nothing. */
const FASTEST_MS = 16
const REPEAT_MS = 33 // as a held key comes: faster ones would keep the window from drawing

export default {
  title: 'Triage with 1,000 rows and 500 drafts',
  measure: () =>
    onFullQueue(async (page) => [...(await keyFigures(page)), await scrollFigure(page, 'a frame while scrolling')]),
} satisfies Group

/**
 * From a key to the frame that shows the next row with the focus, as the engine itself measures it: a timer of the page's own
 * would wait behind the work that follows. After each Done the queue is read again meanwhile.
 */
async function keyFigures(page: Page): Promise<Figure[]> {
  await page.evaluate(`
    pressed = new Map()
    addEventListener('keydown', ({ key, timeStamp }) => key === 'j' && pressed.set(timeStamp, ${FASTEST_MS}), true)
    new PerformanceObserver((list) => {
      for (const { name, startTime, duration } of list.getEntries()) {
        if (name === 'keydown' && pressed.has(startTime)) pressed.set(startTime, duration)
      }
    }).observe({ type: 'event', durationThreshold: ${FASTEST_MS} })
  `)
  const times = async (...keys: readonly string[]) => {
    await page.evaluate('pressed.clear()')
    for (let round = 0; round < ROUNDS; round++) {
      for (const key of keys) {
        await page.keyboard.press(key)
        await page.waitForTimeout(REPEAT_MS)
      }
    }
    await page.waitForTimeout(500) // the engine tells of it later
    return page.evaluate<number[]>('[...pressed.values()]')
  }
  const still = median(await times('j'))
  const reading = Math.max(...(await times('d', 'j', 'k', 'j', 'k', 'j')))
  return [
    { name: 'a key, until the next row has the focus', value: still, unit: 'ms', limit: 50 },
    { name: 'the slowest while the queue is read again', value: reading, unit: 'ms', limit: 50 },
  ]
}
