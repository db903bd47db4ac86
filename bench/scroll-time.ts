import type { Page } from 'playwright-core'
import type { Figure } from './figures.ts'

/** How long frames take while a list scrolls from its first row to the last. `scroller` is a selector. */
export async function scrollFigure(page: Page, name: string, scroller = '.app-main'): Promise<Figure> {
  const frames = await page.evaluate<number[]>(`(async () => {
    const view = document.querySelector('${scroller}')
    view.scrollTop = 0
    const frame = () => new Promise(requestAnimationFrame)
    const times = []
    for (let last = await frame(); view.scrollTop + view.clientHeight < view.scrollHeight - 1; ) {
      view.scrollTop += 120
      const now = await frame()
      times.push(now - last)
      last = now
    }
    return times.sort((a, b) => a - b)
  })()`)
  const value = frames[Math.floor(frames.length * 0.95)] ?? Number.NaN
  return { name: `${name}, 95 of 100`, value, unit: 'ms', limit: 20 }
}
