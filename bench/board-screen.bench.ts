/*
 * Times two things on a board of 1,000 cards: opening it, and turning a page in one of its
 * columns. fillBoard shapes the store before the app starts, and the two figures then run in order
 * in the same window, as pageFigure needs the board that the last round of openingFigure leaves on
 * the screen. Both start timeUntil before they click and await it afterwards, since it counts from
 * the next click it hears.
 */
import type { Db } from '@tolvane/core/db/store.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'
import { onFullApp, timeUntil } from './full-app.ts'

const MESSAGES = 4000
const CARDS = 1000
const ROUNDS = 15

export default {
  title: `A board with ${CARDS} conversations`,
  measure: () => onFullApp(MESSAGES, async (page) => [await openingFigure(page), await pageFigure(page)], fillBoard),
} satisfies Group

/** As many in each column. */
function fillBoard(db: Db): void {
  const triage = new TriageRepo(db)
  const drafts = new DraftRepo(db)
  const threadIds = db.prepare<[], string>('SELECT id FROM thread ORDER BY last_message_at DESC').pluck().all()
  const reasoning = 'They wait for the price of the second delivery, and for the day on which it can leave the yard.'
  // Places 0 to 249 are completed, 250 to 749 stay split between the two categories, and 750 to
  // 999 get a draft: four groups of 250. From 1,000 on the threads are hidden.
  for (const [place, threadId] of threadIds.entries()) {
    triage.setHidden(threadId, place < CARDS ? null : new Date().toISOString())
    const category = place % 2 === 0 ? 'needs_decision' : 'waiting'
    triage.classify({ threadId, category, urgencyScore: place % 100, confidence: 0.9, reasoning })
    if (place < CARDS / 4) triage.complete(threadId) // others would be too old for their column
    if (place >= (CARDS * 3) / 4) drafts.create({ threadId, to: [], bodyText: 'It leaves on Monday.' })
  }
}

async function openingFigure(page: Page): Promise<Figure> {
  const times: number[] = []
  while (times.length < ROUNDS) {
    // Triage takes the cards off the screen, or the condition would already hold at the click.
    await page.locator('[data-item=triage]').click()
    await page.locator('.triage-row').first().waitFor()
    const time = timeUntil(page, `document.querySelectorAll('.board-card').length === 40`)
    await page.locator('[data-item=board]').click()
    times.push(await time)
  }
  return { name: 'from the click to the drawn board', value: median(times), unit: 'ms', limit: 200 }
}

async function pageFigure(page: Page): Promise<Figure> {
  const column = page.getByRole('region', { name: 'Closed this week' })
  const times: number[] = []
  // The first round waits for 11–20 of 250 and the fifteenth for 151–160, so the pages don't run
  // out.
  for (let first = 11; times.length < ROUNDS; first += 10) {
    const time = timeUntil(page, `document.body.textContent.includes('${first}–${first + 9} of ${CARDS / 4}')`)
    await column.getByRole('button', { name: 'Next' }).click()
    times.push(await time)
  }
  return { name: 'from the click to the next page of a column', value: median(times), unit: 'ms', limit: 100 }
}
