import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { MemoryCounts, MemoryItem } from '#shared/views/memory.ts'

const LEARNED = 200

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page
let agents: CommandLineAgents

beforeAll(async () => {
  agents = new CommandLineAgents()
  vi.stubEnv('PATH', agents.path)
  const entries = Array.from({ length: LEARNED }, (_, place) => ({
    statement: `Kestrel has to ask before delivery ${place + 1}.`,
    category: 'vendor',
    confidence: 'medium',
    evidence: 'Ask me first',
  }))
  agents.codex.know('Ask me first', { entries })
  mail = await openMailWindow('microsoft', (mailbox) => {
    mailbox.add({ folder: 'sentitems', from: mailbox.address, subject: 'Delivery', text: 'Ask me first.' })
  })
  page = mail.page
  const isTrue = (sentence: string) => vi.waitUntil(() => page.evaluate(sentence), { timeout: WAIT_LIMIT_MS })
  await isTrue('tolvane.backfillState().then(({ availableMessages }) => availableMessages === 1)')
  await page.evaluate('tolvane.startBackfill()')
  await isTrue(`tolvane.memoryCounts().then(({ total }) => total === ${LEARNED})`)
  await page.evaluate(`location.hash = 'memory'`)
  await page.reload()
  await page.locator('.memory-row:focus').waitFor()
})
afterAll(async () => {
  await mail.end()
  agents.remove()
})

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

test('two hundred statements are worked off by keys, and the agents go by what came of it', async () => {
  await page.evaluate(`
    lostKeys = 0
    addEventListener('keydown', ({ target }) => { if (target === document.body) lostKeys++ }, true)
  `)
  const dropped: string[] = []
  const kept: string[] = []
  for (let left = LEARNED; left > 0; left--) {
    const statement = await here()
    if (left % 10 === 0) {
      await press('Shift+F10', 'ArrowDown', 'Enter', 'Control+End')
      await page.keyboard.type(' Call them.')
      await press('Tab', 'Enter')
      kept.push(`${statement} Call them.`)
    } else if (left % 3 === 0) {
      await press('Tab', 'Tab', 'Enter')
      dropped.push(statement)
    } else {
      await press('Tab', 'Enter')
      kept.push(statement)
    }
    while (left > 1 && ['', statement].includes(await here())) await page.waitForTimeout(1)
  }
  await expect.poll(async () => (await counts()).unconfirmed).toBe(0)
  expect((await stored()).map(({ statement }) => statement).sort()).toEqual(kept.sort())
  expect(await page.evaluate('lostKeys')).toBe(0)

  const asked = agents.codex.completions().length
  mail.service.mailbox.add({ subject: 'Kestrel: delivery', text: 'May we deliver?' })
  await page.evaluate('tolvane.syncNow()')
  const requests = () =>
    agents.codex
      .completions()
      .slice(asked)
      .map(({ prompt }) => prompt ?? '')
  await expect.poll(requests).toContainEqual(expect.stringContaining('May we deliver?'))
  const told = requests().join('\n')
  console.log(told.slice(0, 6000))
  expect(dropped.filter((statement) => told.includes(statement))).toEqual([])
})
