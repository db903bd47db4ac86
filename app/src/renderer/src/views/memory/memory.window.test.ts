import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { MemoryCounts, MemoryItem } from '#shared/views/memory.ts'

const LEARNED = 60

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page
let agents: CommandLineAgents

beforeAll(async () => {
  agents = new CommandLineAgents()
  // Set before the window opens, so that the program is started with the agents' folder as its
  // PATH.
  vi.stubEnv('PATH', agents.path)
  mail = await openMailWindow('microsoft', () => {})
  page = mail.page
  await learn('Kestrel', LEARNED)
  await page.evaluate(`location.hash = 'memory'`)
  await page.reload()
  // A focused row shows that the list is loaded and that keys have somewhere to go.
  await page.locator('.memory-row:focus').waitFor()
})
afterAll(async () => {
  await mail.end()
  agents.remove()
})

/** The user has written something, from which so many statements about the vendor are learned. */
async function learn(vendor: string, statements: number): Promise<void> {
  const entries = Array.from({ length: statements }, (_, place) => ({
    statement: `${vendor} has to ask before delivery ${place + 1}.`,
    category: 'vendor',
    confidence: 'medium',
    evidence: 'Ask me first',
  }))
  // The agent's answer is tied to the same sentence that the sent mail below contains.
  agents.codex.know(`${vendor}, ask me first.`, { entries })
  const { mailbox } = mail.service
  const sent = { folder: 'sentitems', from: mailbox.address, receivedAt: new Date(Date.now() - 60_000).toISOString() }
  mailbox.add({ ...sent, subject: vendor, text: `${vendor}, ask me first.` })
  // Taken before the sync, so that the wait below is for this batch alone, whatever was stored
  // earlier.
  const { total } = await counts()
  await mail.sync()
  await page.evaluate('tolvane.startBackfill()')
  await vi.waitUntil(async () => (await counts()).total === total + statements, { timeout: WAIT_LIMIT_MS })
}
const counts = () => page.evaluate<MemoryCounts>('tolvane.memoryCounts()')
const stored = () => page.evaluate<MemoryItem[]>(`tolvane.memoryList('all', false, 1000)`)
const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
/** The statement whose row has the focus, or ''. */
const here = () =>
  page.evaluate<string>(
    `document.activeElement.closest('.memory-row')?.querySelector('.memory-statement > p')?.innerText ?? ''`,
  )

test('what was learned is worked off by keys, and the agents go by what came of it', async () => {
  // Counts the keys that reach the body, which happens when no element has the focus.
  await page.evaluate(`
    lostKeys = 0
    addEventListener('keydown', ({ target }) => { if (target === document.body) lostKeys++ }, true)
  `)
  const dropped: string[] = []
  const kept: string[] = []
  // Of the numbers 60 to 1, six are multiples of 10 and get corrected. Another 18 are multiples of
  // 3 and get dropped, and the remaining 36 are confirmed, so 42 are kept.
  for (let left = LEARNED; left > 0; left--) {
    const statement = await here()
    if (left % 10 === 0) {
      // The menu opens on the row, the second entry starts the correction, and the caret goes to
      // the end of the text.
      await press('Shift+F10', 'ArrowDown', 'Enter', 'Control+End')
      await page.keyboard.type(' Call the depot.')
      await press('Tab', 'Enter')
      kept.push(`${statement} Call the depot.`)
    } else if (left % 3 === 0) {
      // The first Tab reaches Confirm, the second Drop.
      await press('Tab', 'Tab', 'Enter')
      dropped.push(statement)
    } else {
      await press('Tab', 'Enter')
      kept.push(statement)
    }
    // Waits until the focus is on another statement, since the next keys would otherwise hit the
    // old row or none. After the last one there is no other to wait for.
    while (left > 1 && ['', statement].includes(await here())) await page.waitForTimeout(1)
  }
  await expect.poll(async () => (await counts()).unconfirmed).toBe(0)
  // Both sides are sorted, because the store's order is not the order of the work.
  expect((await stored()).map(({ statement }) => statement).sort()).toEqual(kept.sort())
  expect(await page.evaluate('lostKeys')).toBe(0)

  // Prompts from the learning itself contain the dropped statements too, so only those after this
  // point are looked at.
  const asked = agents.codex.completions().length
  mail.service.mailbox.add({ subject: 'Kestrel: delivery', text: 'Which depot?' })
  await mail.sync()
  const requests = () =>
    agents.codex
      .completions()
      .slice(asked)
      .map(({ prompt }) => prompt ?? '')
  // The correction has to stand before the mail's text within one and the same prompt.
  await expect.poll(requests).toContainEqual(expect.stringMatching(/Call the depot\.[\s\S]*Which depot\?/))
  const told = requests().join()
  expect(dropped.filter((statement) => told.includes(statement))).toEqual([])
})

test('what is learned meanwhile moves nothing, and a double click drops one statement', async () => {
  const before = (await stored()).map(({ statement }) => statement)
  const aimed = page.locator('.memory-row').nth(5)
  // From here on the pointer is not moved again. If new rows pushed the list down, the clicks
  // below would hit another statement.
  await aimed.getByRole('button', { name: 'Drop' }).hover()
  const statement = await aimed.locator('.memory-statement > p').first().innerText()
  await learn('Harbour', 30)
  await page.evaluate(`dispatchEvent(new Event('tolvane:refresh'))`)
  // The new statements must be on the page before the click, or nothing would have had the chance
  // to move.
  await page.getByText('30 awaiting you').waitFor()
  // The second press comes at once, when the next row may have slid under the pointer.
  for (const clickCount of [1, 2]) {
    await page.mouse.down({ clickCount })
    await page.mouse.up({ clickCount })
  }
  // Leaves out the 30 new ones, which are unconfirmed.
  const left = async () => (await stored()).filter(({ confirmed }) => confirmed).map((item) => item.statement)
  await expect.poll(left).not.toContain(statement)
  await page.getByText(`30 awaiting you`).waitFor()
  // Exactly the aimed statement is missing, so the second click has dropped nothing.
  expect((await left()).sort()).toEqual(before.filter((each) => each !== statement).sort())
})
