import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { HurriedCodex } from '@tolvane/testkit/models/hurried-codex.ts'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'

/** What the mail says, how often, and what the agents make of it. */
const MAIL = {
  'Decide this.': { mails: 4, answers: { category: 'needs_decision', should_draft: false } },
  'Answer this.': { mails: 3, answers: { category: 'needs_reply', should_draft: true, body: 'Yes.' } },
  'Wait for us.': { mails: 2, answers: { category: 'waiting', should_draft: false } },
  'Is it so?': { mails: 2, answers: { category: 'needs_reply', should_draft: false, confidence: 0.3 } },
}
const JUDGEMENT = { reply_by: null, confidence: 0.9, safety: false, tasks: [] }

const codex = new HurriedCodex()
let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page
let agents: CommandLineAgents

beforeAll(async () => {
  agents = new CommandLineAgents()
  vi.stubEnv('PATH', agents.path)
  vi.stubEnv('DISPLAY', ':0') // where Codex opens the browser to sign in
  for (const [text, { answers }] of Object.entries(MAIL)) agents.codex.know(text, { ...JUDGEMENT, ...answers })
  const fill: Parameters<typeof openMailWindow<'microsoft'>>[1] = (mailbox) => {
    for (const [text, { mails }] of Object.entries(MAIL)) {
      for (let place = 1; place <= mails; place++) mailbox.add({ subject: `${text} ${place}`, text })
    }
  }
  mail = await openMailWindow('microsoft', fill, { adapters: { 'codex-cli': codex } })
  page = mail.page
  const done = () =>
    page.evaluate<string>(`Promise.all([tolvane.triageCounts(), tolvane.draftCounts()])
      .then(([{ all }, { live }]) => [all, live].join())`)
  await vi.waitUntil(async () => (await done()) === '11,3', { timeout: WAIT_LIMIT_MS })
  await open('brief')
})
afterAll(async () => {
  await mail.end()
  agents.remove()
})

const open = (view: string) => page.locator(`[data-item=${view}]`).click()
const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
const tile = (label: string) => page.locator('.brief-tile', { has: page.getByText(label, { exact: true }) })

/** What each tile says, and what there is where it leads. */
async function numbers(): Promise<Record<string, [string, string]>> {
  const found: Record<string, [string, string]> = {}
  const follow = async (label: string, place: string, count: RegExp) => {
    const value = await tile(label).locator('.brief-tile__value').innerText()
    await tile(label).click()
    const there = await page.locator(place).filter({ hasText: count }).first().innerText()
    found[label] = [value, count.exec(there)?.[1] ?? '']
    await open('brief')
  }
  for (const label of ['Needs decision', 'Needs reply', 'Waiting on others']) {
    await follow(label, '.view-header__meta', /of (\d+) · what expires first/)
  }
  await follow('Held for you', '.spine-label', /^held for you\s*(\d+)$/i)
  await follow('Drafts ready', 'main', /(\d+) drafts? · written in TolvaneMail/)
  return found
}

test('its numbers are those of the queues and drafts that they lead to, also when some are worked off', async () => {
  await press('Build now')
  await page.locator('.brief-narrative').waitFor()
  expect(await numbers()).toEqual({
    'Needs decision': ['4', '4'],
    'Needs reply': ['3', '3'],
    'Waiting on others': ['2', '2'],
    'Held for you': ['2', '2'],
    'Drafts ready': ['3', '3'],
  })

  const choose = async (subject: string, label: string) => {
    await page.locator('.brief-card', { hasText: subject }).press('Shift+F10')
    await page.getByRole('menuitem', { name: new RegExp(`^${label}`) }).press('Enter')
    await page.locator('.brief-card', { hasText: subject }).waitFor({ state: 'detached' })
  }
  await choose('Decide this. 1', 'Mark done')
  await choose('Decide this. 2', 'Snooze')
  await choose('Is it so? 1', 'Hide')
  // Its draft stays among the drafts, and a letter of the user's own comes there too.
  await page.evaluate(`(async () => {
    const [{ threadId }] = await tolvane.triageQueue('needs_reply')
    await tolvane.completeThread(threadId)
    await tolvane.createComposeDraft({ mode: 'new' })
    dispatchEvent(new Event('tolvane:refresh'))
  })()`)
  await expect.poll(() => tile('Drafts ready').innerText()).toContain('4')
  expect(await numbers()).toEqual({
    'Needs decision': ['2', '2'],
    'Needs reply': ['2', '2'],
    'Waiting on others': ['2', '2'],
    'Held for you': ['1', '1'],
    'Drafts ready': ['4', '4'],
  })
})

test('when the route fails, the brief says how, the last one stays, and the next attempt writes another', async () => {
  const narrative = () => page.locator('.brief-narrative').innerText()
  const before = await narrative()
  const problem = () => page.getByRole('alert').innerText()

  agents.codex.next({ fails: "You've hit your usage limit. Try again at 4:12 PM." })
  await press('Rebuild')
  await expect.poll(problem).toMatch(/^The codex-cli subscription has no usage left right now\. Retry when it has/)

  const { takesMs } = agents.codex.state
  agents.codex.change({ takesMs: { ...takesMs, answer: 3_600_000 } })
  codex.timeoutMs = 100
  await press('Retry building brief')
  await expect.poll(problem).toMatch(/^`codex` did not finish in time\./)
  codex.timeoutMs = undefined

  agents.codex.change({ takesMs, signedIn: 'expired' })
  await press('Retry building brief')
  await expect.poll(problem).toMatch(/^The Codex sign-in has expired\. Choose Connect Codex to sign in/)
  expect(await narrative()).toBe(before)
  await press('Open Connections')
  expect(await page.evaluate('location.hash')).toBe('#settings')

  await page.evaluate('tolvane.connectAiProvider("codex-cli")')
  await open('brief')
  agents.codex.next({ says: { narrative: 'One thing is left.', decisions_note: '' } })
  await press('Rebuild')
  await expect.poll(narrative).toBe('One thing is left.')
})
