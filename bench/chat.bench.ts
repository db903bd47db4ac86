/*
 * Times the chat in two settings: alone on the page of the renderer's kit, and in the full app
 * beside a long list that scrolls. panelFigures runs to its end, browser included, before
 * followingFigure starts the app, so the two don't compete for the processor. Within the panel the
 * order counts too: the last round of openingFigure leaves the conversation open, and keyFigures
 * types into its question box.
 */
import path from 'node:path'
import { openPage } from '@tolvane/testkit/open-page.ts'
import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'
import { onFullQueue } from './full-queue.ts'
import { keyFigures } from './key-time.ts'
import { scrollFigure } from './scroll-time.ts'

const ROUNDS = 7
const QUESTION = 'Who waits for what? '.repeat(50)

export default {
  title: 'Ask Vesk',
  measure: async () => [...(await panelFigures()), await followingFigure()],
} satisfies Group

async function panelFigures(): Promise<Figure[]> {
  const page = await openPage(path.join(import.meta.dirname, '../app/src/renderer/kit'))
  try {
    await page.getByRole('button', { name: 'Chat', exact: true }).click()
    return [
      await openingFigure(page),
      ...(await keyFigures(page, '.question-box .question-box__text', QUESTION, 'a question')),
    ]
  } finally {
    await page.context().browser()?.close()
  }
}

function followingFigure(): Promise<Figure> {
  return onFullQueue(async (page) => {
    // onFullQueue has left the focus on a row, so the key isn't typed into a text field.
    await page.keyboard.press('c')
    await page.locator('.chat-panel[data-placement=anchored]').waitFor()
    return scrollFigure(page, 'a frame while 1,000 rows scroll beside it')
  })
}

/** The conversation is still open. */
async function openingFigure(page: Page): Promise<Figure> {
  const times: number[] = []
  while (times.length < ROUNDS) {
    await page.keyboard.press('Escape')
    await page.locator('.chat-panel').waitFor({ state: 'detached' })
    // The clock runs inside the page, so no trip between this process and the browser is counted.
    const time = await page.evaluate<number>(`new Promise((resolve) => {
      const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'A long talk')
      const startedAt = performance.now()
      const look = () => {
        if (!document.querySelector('.chat-answer')) return requestAnimationFrame(look)
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - startedAt))) // drawn by then
      }
      button.click()
      look()
    })`)
    times.push(time)
  }
  return { name: 'a conversation of 60 long turns opens', value: median(times), unit: 'ms', limit: 100 }
}
