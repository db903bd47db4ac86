import type { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'
import { onMailScreen } from './mail-screen.ts'

const MESSAGES = 20_000
const ROUNDS = 7
const KEYS = 50
const LETTER = 'The quick brown fox jumps over the lazy dog. '.repeat(455)

export default {
  title: 'The composer',
  measure: () =>
    onMailScreen(MESSAGES, async (page, app) => [
      await replyFigure(page),
      ...(await keyFigures(page)),
      await windowFigure(app, page),
    ]),
} satisfies Group

async function replyFigure(page: Page): Promise<Figure> {
  const times: number[] = []
  while (times.length < ROUNDS) {
    await page.locator('[data-thread-id]').nth(times.length).click()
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

/** The reply is still open. */
async function keyFigures(page: Page): Promise<Figure[]> {
  const body = page.getByLabel('Message body')
  await body.evaluate((field) => {
    const bare = field.ownerDocument.createElement('textarea')
    bare.className = `${field.className} bare`
    bare.style.cssText = `position: fixed; width: ${field.clientWidth}px; height: ${field.clientHeight}px`
    field.ownerDocument.body.append(bare)
  })
  const keyTime = async (selector: string) => {
    await page.locator(selector).fill(LETTER)
    return median(
      await page.evaluate<number[]>(`Array.from({ length: ${KEYS} }, () => {
        const field = document.querySelector('${selector}')
        field.focus()
        const startedAt = performance.now()
        document.execCommand('insertText', false, 'x')
        field.getBoundingClientRect() // lays the page out
        return performance.now() - startedAt
      })`),
    )
  }
  const bare = await keyTime('.bare')
  const value = await keyTime('.composer .composer__body')
  return [
    { name: 'a key in a bare text field with 20 KB', value: bare, unit: 'ms' },
    { name: 'a key in a message of 20 KB', value, unit: 'ms', limit: Math.ceil(bare + 4) },
  ]
}

async function windowFigure(app: TestApp, page: Page): Promise<Figure> {
  const times: number[] = []
  while (times.length < ROUNDS) {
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
    await Promise.all([window?.closed, window?.close()])
    await page.waitForTimeout(600) // a second click that comes sooner is taken for half of a double click
  }
  return { name: 'from Compose to a caret in a new window', value: median(times), unit: 'ms', limit: 1500 }
}
