import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { ActivityItem } from '#shared/views/activity.ts'

const MAILS = 20

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page
let agents: CommandLineAgents
/**
 * Runs on through all tests, so each mail gets a subject and a conversation of its own. It is also
 * the total that the figures are compared with.
 */
let received = 0

const receive = (mails: number) => {
  for (let left = mails; left > 0; left--) {
    // The full stop in the subject keeps a search for “Surcharge 1.” from finding “Surcharge 12.”
    // too.
    mail.service.mailbox.add({
      subject: `Surcharge ${++received}.`,
      conversationId: `c${received}`,
      text: 'Please pay.',
    })
  }
  return mail.sync()
}
const judged = () => page.evaluate<number>('tolvane.triageCounts().then(({ all }) => all)')
const drafted = () => page.evaluate<number>('tolvane.draftCounts().then(({ live }) => live)')

beforeAll(async () => {
  agents = new CommandLineAgents()
  // Has to be set before the window opens, so that the app finds these commands.
  vi.stubEnv('PATH', agents.path)
  const task = { title: 'Pay', owner: null, due_at: null, needs_decision: false, confidence: 0.9, evidence: '' }
  // One answer carries the fields for several agents, such as a category, a branch, a draft and a
  // task.
  agents.codex.know('Please pay.', {
    category: 'needs_reply',
    reply_by: null,
    confidence: 0.9,
    safety: false,
    branch: 'Harbour',
    should_draft: true,
    body: 'It is paid.',
    tasks: [task],
  })
  mail = await openMailWindow('microsoft', () => {})
  page = mail.page
  await receive(MAILS)
  // The drafts depend on the review, so their full count shows that the mails have got that far.
  await vi.waitUntil(async () => (await drafted()) === MAILS, { timeout: WAIT_LIMIT_MS })
  await page.locator('[data-item=agents]').click()
  await page.locator('.agent-action').first().waitFor()
})
afterAll(async () => {
  // The window goes first, as it may still be using the commands.
  await mail.end()
  agents.remove()
})

/**
 * A click fails if several cards match, so the name may occur in one card only.
 */
const choose = (name: string) => page.locator('.agent-selector', { hasText: name }).click()
const figures = () => page.locator('.agent-metric__value').allInnerTexts()
/**
 * Looks the rows up anew at each use, so a place can hold another action later on.
 */
const actions = () => page.locator('.agent-action')
const summaryOf = (place: number) => actions().nth(place).locator('p').first().innerText()
const button = (name: string) => ({ name, exact: true })
/** What the Reviewer did to threads and the user has taken back. */
const undone = async () => {
  const actions = await page.evaluate<ActivityItem[]>(`tolvane.activity(1000, 'reviewer')`)
  return actions.filter(({ undoneAt }) => undoneAt).map(({ summary }) => summary)
}

test('the figures tell what each agent did', async () => {
  const shown: Record<string, string[]> = {}
  // The Reviewer comes last and thus stays selected for the tests below.
  for (const name of ['Sorter', 'Tasker', 'Drafter', 'Chaser', 'Vesk', 'Reviewer']) {
    await choose(name)
    shown[name] = await figures()
  }
  // The dash is the agreement as long as there is no verdict.
  const all = [String(MAILS), String(MAILS), '0', '—']
  const none = ['0', '0', '0', '—']
  expect(shown).toEqual({
    Reviewer: [String(MAILS), '0', '0', '—'], // none is held for the user
    Sorter: all,
    Tasker: all,
    Drafter: all,
    Chaser: none,
    Vesk: none,
  })
})

test('whoever finds a wrong judgement says so and takes it back, and the next request goes by it', async () => {
  // Found by its text and not by its place, which changes as new actions arrive.
  const wrong = actions().filter({ hasText: await summaryOf(3) })
  await wrong.getByRole('button', button('Wrong')).press('Enter')
  await page.keyboard.type('Surcharges can wait until Friday.')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await wrong.getByText('you marked this wrong').waitFor()
  // The focus is back on the button that opened the note, so one Tab leads on to Undo.
  expect(await page.locator(':focus').innerText()).toBe('Wrong')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await wrong.getByText('Reversed').waitFor()
  expect(await wrong.getByRole('button').count()).toBe(0)
  // One verdict, and a bad one: too few for a percentage.
  await expect.poll(figures).toContain('0/1')

  await page.getByRole('tab', { name: 'Learning' }).click()
  await page.getByRole('tabpanel').getByText('from a correction').waitFor()
  // Marks where the new requests begin, so that earlier prompts can't satisfy the check.
  const asked = agents.codex.completions().length
  await receive(1)
  const requests = () =>
    agents.codex
      .completions()
      .slice(asked)
      .map(({ prompt }) => prompt)
  await expect.poll(requests).toContainEqual(expect.stringContaining('Surcharges can wait until Friday.'))
  await page.getByRole('tab', { name: 'Activity' }).click()
})

test('while the agent goes on, Undo takes back what was pointed at', async () => {
  // Not empty, since the test before has taken one back.
  const before = await undone()
  const summary = await summaryOf(5)
  // Only points at the button. The press comes after the new mail has arrived.
  await actions().nth(5).getByRole('button', button('Undo')).hover()
  const judgedBefore = await judged()
  await receive(MAILS)
  await expect.poll(judged).toBe(judgedBefore + MAILS)
  await page.evaluate(`dispatchEvent(new Event('tolvane:refresh'))`)
  await expect.poll(figures).toContain(String(received))
  // Presses where the pointer rests. A click through the locator would look for the button again
  // and prove nothing.
  await page.mouse.down()
  await page.mouse.up()
  await expect.poll(undone).toEqual(expect.arrayContaining([...before, summary]))
  // The line above shows that the right action was undone, this one that no other was.
  expect(await undone()).toHaveLength(before.length + 1)
  await actions().filter({ hasText: summary }).getByText('Reversed').waitFor()

  // With the pointer off the row the list may move on, and the undone action drops out behind the
  // newer ones. Twelve rows are the default limit of `recentActionsForAgent`.
  await page.getByRole('heading', { name: 'Agents' }).hover()
  await actions().filter({ hasText: summary }).waitFor({ state: 'detached' })
  expect(await actions().count()).toBe(12)
})

test('the view opens at its top, though a row further down has the focus', async () => {
  // Low enough that the page has to scroll; otherwise it would be at its top in any case.
  await page.setViewportSize({ width: 960, height: 500 })
  await page.reload()
  await page.locator('.agent-action:focus').waitFor()
  expect(await page.locator('.app-main').evaluate(({ scrollTop }) => scrollTop)).toBe(0)
})
