/*
 * Times three moments of writing a message: the reply box getting its caret, typing into a long
 * text, and a compose window opening. All three share one app with 20,000 messages and run in this
 * order. replyFigure leaves its last reply open for keyFigures to type into, and windowFigure then
 * opens and closes windows from the same main page.
 */
import type { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'
import { keyFigures } from './key-time.ts'
import { onMailScreen } from './mail-screen.ts'

const MESSAGES = 20_000
const ROUNDS = 7
const LETTER = 'The quick brown fox jumps over the lazy dog. '.repeat(455)

export default {
  title: 'The composer',
  measure: () =>
    onMailScreen(MESSAGES, async (page, app) => [
      await replyFigure(page),
      ...(await keyFigures(page, '.composer .composer__body', LETTER, 'a message')), // the reply is still open
      await windowFigure(app, page),
    ]),
} satisfies Group

async function replyFigure(page: Page): Promise<Figure> {
  const times: number[] = []
  while (times.length < ROUNDS) {
    // The round's number picks the row, so each round opens another conversation.
    await page.locator('[data-thread-id]').nth(times.length).click()
    // The click itself can move the focus elsewhere first, so the focusin listener stays until the
    // text field has it, instead of hearing one event only.
    const time = page.evaluate<number>(`new Promise((resolve) => {
      let startedAt = 0
      addEventListener('click', (event) => { startedAt = event.timeStamp }, { capture: true, once: true })
      addEventListener('focusin', function hear({ target }) {
        if (!target.matches('.composer__body')) return
        removeEventListener('focusin', hear)
        resolve(performance.now() - startedAt)
      })
    })`)
    await page.getByRole('button', { name: 'Reply', exact: true }).first().click()
    times.push(await time)
    if (times.length === ROUNDS) break
    await page.keyboard.press('Escape') // closes the dock
    await page.getByRole('button', { name: '‹ Back' }).click()
  }
  return { name: 'from Reply to a caret in the text', value: median(times), unit: 'ms', limit: 100 }
}

async function windowFigure(app: TestApp, page: Page): Promise<Figure> {
  const times: number[] = []
  while (times.length < ROUNDS) {
    // Each window's performance clock has its own origin, so both ends are taken as time since the
    // epoch: this one by Date.now, the other as timeOrigin plus startTime.
    const startedAt = Date.now()
    await page.getByRole('button', { name: 'Compose' }).click()
    const composer = await app.composePage()
    await composer.locator('textarea:focus').waitFor()
    // Nothing is drawn before the caret is there.
    const drawnAt = await composer.evaluate<number>(`new Promise((resolve) => {
      new PerformanceObserver((list) => {
        for (const { name, startTime } of list.getEntries())
          if (name === 'first-contentful-paint') resolve(performance.timeOrigin + startTime)
      }).observe({ type: 'paint', buffered: true })
    })`)
    times.push(drawnAt - startedAt)
    const window = app.desktop.windows.all().at(-1)
    // closed is read before close is called, so the wait can't begin too late.
    await Promise.all([window?.closed, window?.close()])
    await page.waitForTimeout(600) // a second click that comes sooner is taken for half of a double click
  }
  return { name: 'from Compose to a caret in a new window', value: median(times), unit: 'ms', limit: 1500 }
}
