import type { Db } from '@tolvane/core/db/store.ts'
import { Journal } from '@tolvane/core/journal.ts'
import { MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'
import { onFullApp, timeUntil } from './full-app.ts'
import { scrollFigure } from './scroll-time.ts'

const MESSAGES = 4000
const ENTRIES = 100_000
const ROWS = 1000
const ROUNDS = 7
const KEYS = 20

const ACTIONS = [
  { agent: 'reviewer', type: 'classify' },
  { agent: 'sorter', type: 'route.assign' },
  { agent: 'tasker', type: 'task.create' },
  { agent: 'drafter', type: 'draft.write' },
  { agent: 'system', type: 'thread.hide' },
] as const

export default {
  title: `Agents, Activity and Memory with ${ENTRIES.toLocaleString('en')} entries in the journal`,
  measure: () =>
    onFullApp(
      MESSAGES,
      async (page) => [
        await openFigure(page, 'agents', '.agent-action'),
        await openFigure(page, 'log', '.log-row'),
        await logScrollFigure(page),
        await keyFigure(page),
      ],
      fillJournal,
    ),
} satisfies Group

/** Half a year of work. Of the Chaser and Vesk there is none, which takes longest to find out. */
function fillJournal(db: Db): void {
  const journal = new Journal(db)
  for (const { type } of ACTIONS) journal.register(type, () => {})
  for (let place = 0; place < ENTRIES; place++) {
    const action = ACTIONS[place % ACTIONS.length] ?? ACTIONS[0]
    const summary = `Filed "Answer the objection to surcharge ${place}" as needs reply`
    journal.record({ ...action, summary, targetKind: 'thread', targetId: 'a thread', confidence: 0.9, inverse: {} })
  }
  db.exec(`
    UPDATE action
       SET created_at = strftime('%Y-%m-%dT%H:%M:%fZ', 'now', ((rowid - ${ENTRIES}) * 150) || ' seconds')
  `)
  const memory = new MemoryRepo(db)
  for (let place = 0; place < ROWS; place++) {
    const statement = `Kestrel has to ask before delivery ${place}, unless the yard is closed.`
    memory.add({ statement, category: 'vendor', sourceKind: 'inference', confidence: 'medium' })
  }
}

/** From the click on the sidebar to the frame that shows its rows. */
async function openFigure(page: Page, view: string, row: string): Promise<Figure> {
  const times: number[] = []
  while (times.length < ROUNDS) {
    await page.locator('[data-item=tasks]').click()
    await page.locator(row).first().waitFor({ state: 'detached' })
    const time = timeUntil(page, `document.querySelector('${row}')`)
    await page.locator(`[data-item=${view}]`).click()
    times.push(await time)
  }
  return { name: `opening ${view}`, value: median(times), unit: 'ms', limit: 200 }
}

async function logScrollFigure(page: Page): Promise<Figure> {
  await showAll(page, '.log-row', 'Load older activity')
  return scrollFigure(page, 'a frame while 1,000 entries scroll')
}

/** Each confirms a statement, and the next one has the focus. */
async function keyFigure(page: Page): Promise<Figure> {
  await page.locator('[data-item=memory]').click()
  await showAll(page, '.memory-row', 'Load more memory')
  await page.evaluate(`
    answered = []
    addEventListener('keydown', ({ key, timeStamp }) => {
      if (key === 'Enter') requestAnimationFrame(() => setTimeout(() => answered.push(performance.now() - timeStamp)))
    }, true)
  `)
  await page.locator('.memory-row').first().focus()
  for (let pressed = 0; pressed < KEYS; pressed++) {
    await page.keyboard.press('Tab')
    await page.keyboard.press('Enter')
    await page.waitForTimeout(100)
  }
  const times = await page.evaluate<number[]>('answered')
  return { name: '“Confirm” by key among 1,000 statements', value: median(times), unit: 'ms', limit: 100 }
}

async function showAll(page: Page, row: string, more: string): Promise<void> {
  const rows = page.locator(row)
  await rows.first().waitFor()
  for (let count = await rows.count(); count < ROWS; count = await rows.count()) {
    await page.getByRole('button', { name: more }).click()
    while ((await rows.count()) === count) await page.waitForTimeout(50)
  }
}
