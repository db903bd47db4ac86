import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'

/**
 * More than one page of ten. After five are closed the remaining nine fit on one page, and so do
 * the ten after one undo, so those lists can be compared whole.
 */
const MAILS = 14

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page
let agents: CommandLineAgents

beforeAll(async () => {
  agents = new CommandLineAgents()
  // Set before the window opens, so that a command looked up from then on is found in the agents'
  // folder.
  vi.stubEnv('PATH', agents.path)
  const judgement = { category: 'waiting', reply_by: null, urgency_score: 50, confidence: 0.9, safety: false }
  // The answer is tied to the text of the mail. All mails here bear the same text, so one entry
  // serves for each of them, and for the one that a later test adds.
  agents.codex.know('We come back to you.', { ...judgement, should_draft: false, tasks: [] })
  mail = await openMailWindow('microsoft', (mailbox) => {
    for (let place = 1; place <= MAILS; place++) {
      // Plan 1 is one minute old and Plan 14 fourteen, so newest first is also the order of the
      // numbers.
      const receivedAt = new Date(Date.now() - place * 60_000).toISOString()
      mailbox.add({ subject: `Plan ${place}`, text: 'We come back to you.', receivedAt })
    }
  })
  page = mail.page
  const judged = () => page.evaluate<number>('tolvane.triageCounts().then(({ all }) => all)')
  // The board is opened only after all mails are judged. Otherwise its first read could hold fewer
  // cards than the tests count on.
  await vi.waitUntil(async () => (await judged()) === MAILS, { timeout: WAIT_LIMIT_MS })
  await page.locator('[data-item=board]').click()
  await cards().first().waitFor()
})
afterAll(async () => {
  // The window ends before the agents that it may call are removed.
  await mail.end()
  agents.remove()
})

const waiting = () => page.getByRole('region', { name: 'Waiting on others' })
const cards = () => waiting().getByRole('article')
const titles = () => waiting().locator('.board-card__title').allTextContents()
/**
 * Both ends are included: plans(2, 5) gives Plan 2 to Plan 5.
 */
const plans = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, place) => `Plan ${from + place}`)
const focused = () => page.locator(':focus').evaluate((element) => element.textContent)
const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}

test('cards are closed by keys one after the other, and the way back is one key away', async () => {
  await cards().first().getByRole('button', { name: 'Close' }).focus()
  // Each round closes the card above and expects the focus on the next card's opening button. Two
  // presses of Tab pass the menu button and reach Close. The four rounds close Plan 1 to 4, and
  // the Enter after them closes Plan 5.
  for (const next of plans(2, 5)) {
    await press('Enter')
    await expect.poll(focused).toContain(next)
    await press('Tab', 'Tab')
    expect(await focused()).toBe('Close')
  }
  await press('Enter')
  await expect.poll(titles).toEqual(plans(6, MAILS))
  await expect.poll(focused).toContain('Plan 6')
  // One step back from the first card leaves the columns for the undo bar above them. It offers
  // the last closing only, so Plan 5 returns and Plan 1 to 4 stay closed.
  await press('Shift+Tab')
  expect(await focused()).toBe('Undo')
  await press('Enter')
  await expect.poll(titles).toEqual(plans(5, MAILS))
  await expect.poll(focused).toContain('Plan 6')
})

test('the cards stay under the pointer, and a double click closes one', async () => {
  // The list starts at Plan 5 again, which the test before brought back.
  await page.reload()
  const first = cards().first()
  await first.hover()
  const { x, y, width, height } = (await first.getByRole('button', { name: 'Close' }).boundingBox()) as Box
  await page.mouse.click(x + width / 2, y + height / 2)
  await expect.poll(titles).toEqual(plans(6, MAILS))
  // The first click has closed Plan 5, and Plan 6 has moved under the pointer. A clickCount of 2
  // marks this press as the second of a double click, which must not close Plan 6 as well.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  // The same box shows that the second press did land on a Close button, so the unchanged list is
  // not due to a miss.
  expect(await first.getByRole('button', { name: 'Close' }).boundingBox()).toEqual({ x, y, width, height })
  expect(await page.getByText('Closing…').count()).toBe(0)
  expect(await titles()).toEqual(plans(6, MAILS))
})

test('whoever closes card after card at one place closes those that stood there, though new ones come in above', async () => {
  const pointed = () => page.locator('.board-card:hover .board-card__title').textContent()
  // The list is Plan 6 to 14 here, so the third and fourth are Plan 8 and Plan 9.
  const [, , closing, next] = await titles()
  const card = cards().filter({ hasText: closing })
  await card.hover()
  // The pointer is in place before the new mail arrives and does not move again, so the press
  // lands on whatever stands there by then.
  await card.getByRole('button', { name: 'Close' }).hover()
  mail.service.mailbox.add({ subject: 'News', text: 'We come back to you.' })
  await mail.sync()
  // Asks the store directly, not the screen. The press must come when the new card is known, as
  // that is when the list could shift under the pointer.
  const known = () => page.evaluate<string>(`tolvane.board().then((columns) => JSON.stringify(columns))`)
  await expect.poll(known).toContain('News')
  await page.mouse.down()
  await page.mouse.up()
  await expect.poll(titles).toContain('News')
  // News stands above and Plan 8 is gone, yet the pointer must be over Plan 9 for the next press.
  await expect.poll(pointed).toBe(next)
})

test('all columns are in sight with their scroll bars', async () => {
  const columns = page.getByRole('group', { name: 'Board columns' })
  // A difference of 0 means that nothing overflows sideways.
  expect(await columns.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0)
})

test('in a narrower window, what the keys come to is in sight as a whole', async () => {
  await page.setViewportSize({ width: 1200, height: 800 })
  const columns = await page.getByRole('group', { name: 'Board columns' }).boundingBox()
  // The closed column has cards because the tests before closed some. Tab leads from the opening
  // button to the menu button near the card's right edge, which must not reach past the edge of
  // the columns.
  await page.getByRole('region', { name: 'Closed this week' }).locator('.board-card__open').first().focus()
  await press('Tab')
  const { x, width } = (await page.locator(':focus').boundingBox()) as Box
  expect(x + width).toBeLessThanOrEqual((columns?.x ?? 0) + (columns?.width ?? 0))
})

type Box = NonNullable<Awaited<ReturnType<ReturnType<typeof cards>['boundingBox']>>>
