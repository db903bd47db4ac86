/*
 * Opens and closes the command palette again and again by keyboard, and takes the median time
 * until its input has the focus and is drawn. Listeners inside the page do the timing, and the
 * loop outside only presses the keys.
 */
import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'
import { onFullQueue } from './full-queue.ts'

const ROUNDS = 15
const PAUSE_MS = 300

export default {
  title: 'The command palette over Triage with 1,000 rows',
  measure: () => onFullQueue(async (page) => [await openingFigure(page)]),
} satisfies Group

/** From the key to the frame that shows the caret. */
async function openingFigure(page: Page): Promise<Figure> {
  // Both names become globals of the page, so the last evaluate can read the times back.
  await page.evaluate(`
    times = []
    addEventListener('keydown', ({ key, timeStamp }) => { if (key === 'k') pressedAt = timeStamp }, true)
    addEventListener('focusin', ({ target }) => {
      if (!target.matches('.command-palette-panel input')) return
      requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - pressedAt))) // drawn by then
    })
  `)
  const palette = page.locator('.command-palette-panel')
  for (let round = 0; round < ROUNDS; round++) {
    await page.keyboard.press('Control+k')
    await palette.waitFor()
    // The pause lets the timer of this round record its time before Escape closes the palette.
    // Waiting for the detached panel then makes sure that the next Ctrl+K opens a new one.
    await page.waitForTimeout(PAUSE_MS)
    await page.keyboard.press('Escape')
    await palette.waitFor({ state: 'detached' })
  }
  return { name: 'from Ctrl+K to a caret', value: median(await page.evaluate('times')), unit: 'ms', limit: 50 }
}
