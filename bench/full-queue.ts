/*
 * Puts a Triage list of 1,000 rows on the screen for a benchmark to measure on. fillQueue writes
 * the rows into the store before the app starts; then the page opens Triage, showAllRows loads the
 * list, and only then does the caller's measure run. ROWS ties the two together: showAllRows goes
 * on until that many rows are drawn, so fillQueue must leave at least as many visible.
 */
import type { Db } from '@tolvane/core/db/store.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import type { Page } from 'playwright-core'
import { syncLegacyComposerDrafts } from '../app/src/main/sending/agent-drafts.ts'
import { onFullApp } from './full-app.ts'

const MESSAGES = 4000
const ROWS = 1000

/** Measures in Triage with 1,000 rows and 500 drafts. The row in the middle has the focus. */
export function onFullQueue<Result>(measure: (page: Page) => Promise<Result>): Promise<Result> {
  return onFullApp(
    MESSAGES,
    async (page) => {
      await page.locator('[data-item=triage]').click()
      await showAllRows(page)
      return measure(page)
    },
    fillQueue,
  )
}

/** Every thread needs the user, and every second one has a reply that waits for review. */
function fillQueue(db: Db): void {
  const triage = new TriageRepo(db)
  const drafts = new DraftRepo(db)
  const threadIds = db.prepare<[], string>('SELECT id FROM thread ORDER BY id').pluck().all()
  if (threadIds.length < ROWS) throw new Error(`There are only ${threadIds.length} threads.`)
  for (const [index, threadId] of threadIds.entries()) {
    triage.setHidden(threadId, index < ROWS ? null : new Date().toISOString())
    // Deadlines lie in steps of half a day, from now up to 19.5 days ahead: index 3 gets 36 hours.
    // Only every third thread uses its own.
    const deadline = new Date(Date.now() + (index % 40) * 43_200_000).toISOString()
    triage.classify({
      threadId,
      category: 'needs_reply',
      urgencyScore: index % 100,
      confidence: 0.9,
      reasoning: 'They wait for the price of the second delivery, and for the day on which it can leave the yard.',
      deadlineAt: index % 3 === 0 ? deadline : null,
    })
    if (index % 2 === 0) drafts.create({ threadId, to: [], bodyText: 'It leaves on Monday. '.repeat(20) })
  }
  syncLegacyComposerDrafts(db)
}

async function showAllRows(page: Page): Promise<void> {
  const rows = page.locator('.triage-row')
  await rows.first().waitFor()
  for (let count = await rows.count(); count < ROWS; count = await rows.count()) {
    await page.getByRole('button', { name: 'Load more' }).click()
    // Without this wait the next round could read the old count and click again while rows are
    // still coming.
    while ((await rows.count()) === count) await page.waitForTimeout(50)
  }
  await rows.nth(ROWS / 2).focus()
}
