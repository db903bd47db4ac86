/*
 * Drives the mail list in a real window, mostly by keyboard, and checks where the outcome of a
 * menu action is shown, how it is undone and where the focus ends up. One window, one mailbox of
 * twelve mails and one set of command line agents serve all tests, so what a test changes is still
 * there for the next. `beforeEach` therefore reloads the list and waits until no change of the
 * user stands. The last test leaves a task behind, so it has to stay last.
 */
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ActivityItem } from '#shared/views/activity.ts'

const MAILS = 12
const JUDGEMENT = { category: 'needs_decision', reply_by: null, confidence: 0.9, safety: false, should_draft: false }
const COMMITMENT = { owner: null, due_at: null, needs_decision: false, confidence: 0.9, evidence: '' }

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page
let agents: CommandLineAgents

beforeAll(async () => {
  // The path and the first answer are set before the window opens, because the mails are judged as
  // soon as they arrive and the setup waits for that.
  agents = new CommandLineAgents()
  vi.stubEnv('PATH', agents.path)
  agents.codex.know('What do you say?', { ...JUDGEMENT, tasks: [], body: 'Yes, please.' })
  mail = await openMailWindow('microsoft', (mailbox) => {
    for (let place = 1; place <= MAILS; place++) {
      // Each mail is a minute older than the one before, from one minute for `Plan 1` to twelve
      // for `Plan 12`, so no two share a time.
      const receivedAt = new Date(Date.now() - place * 60_000).toISOString()
      mailbox.add({ subject: `Plan ${place}`, conversationId: `Plan ${place}`, text: 'What do you say?', receivedAt })
    }
  })
  page = mail.page
  const judged = () => page.evaluate<number>('tolvane.triageCounts().then(({ all }) => all)')
  // The tests count rows from the start, so they may begin only when all twelve mails have been
  // counted.
  await vi.waitUntil(async () => (await judged()) === MAILS, { timeout: WAIT_LIMIT_MS })
})
afterAll(async () => {
  await mail.end()
  agents.remove()
})
beforeEach(async () => {
  // The hash outlasts the reload, so the page starts anew in the list, with no notice or selection
  // left over. A focused row shows that it is ready for keys.
  await page.evaluate(`location.hash = 'triage'`)
  await page.reload()
  await page.locator('.triage-row:focus').waitFor()
  await expect.poll(changes).toEqual([])
})

/**
 * An element contains itself, so this holds for focus on the row as well as on something inside
 * it.
 */
const hasFocus = (element: Locator) => element.evaluate((it) => it.contains(it.ownerDocument.activeElement))
/**
 * Without `exact`, `Plan 1` would also match `Plan 10`, `Plan 11` and `Plan 12`.
 */
const row = (subject: string) =>
  page.locator('.triage-row', { has: page.getByRole('button', { name: subject, exact: true }) })
/**
 * Counts at once without waiting, which is why the tests poll it after a change.
 */
const rows = () => page.locator('.triage-row').count()
/**
 * Goes by the label that `MailAttachedNotice` builds, such as "… status for Plan 3".
 */
const notice = () => page.getByRole('region', { name: / status for / })
const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
/**
 * Opens the row's menu by keyboard. The label need only begin the item's name, since a hint may
 * follow it, and it is read as a pattern.
 */
const choose = async (subject: string, label: string) => {
  await row(subject).focus()
  await press('Shift+F10')
  await page.getByRole('menuitem', { name: new RegExp(`^${label}`) }).press('Enter')
}
/** What the user has done and not undone, as the store has it. */
async function changes(): Promise<string[]> {
  const actions = await page.evaluate<ActivityItem[]>('tolvane.activity(1000)')
  // Leaves out what the agents did and what can't be undone, so an empty list means that every
  // change made by hand was taken back.
  const own = actions.filter(({ agent, reversible, undoneAt }) => agent === 'system' && reversible && !undoneAt)
  return own.map(({ summary }) => summary)
}

test('what takes rows away is told at the foot of the window, and undone from there by keys', async () => {
  await choose('Plan 1', 'Hide')
  await page.getByText('Hid 1 thread — still in your mailbox, just not here').waitFor()
  await expect.poll(rows).toBe(MAILS - 1)
  expect(await changes()).toEqual(['Hid "Plan 1"'])
  await press('Shift+Tab', 'Shift+Tab', 'Enter') // over Dismiss
  await expect.poll(rows).toBe(MAILS)
  expect(await changes()).toEqual([])

  // Selects three rows. The menu is then opened on one of them and acts on all three, which leaves
  // nine of the twelve.
  for (const subject of ['Plan 2', 'Plan 4', 'Plan 5']) await row(subject).press('x')
  await choose('Plan 4', 'Mark 3 threads done')
  await page.getByText('Marked 3 threads done').waitFor()
  await expect.poll(rows).toBe(MAILS - 3)
  expect(await page.getByText(/ selected$/).count()).toBe(0)
  await page.getByRole('button', { name: 'Undo', exact: true }).click()
  await expect.poll(rows).toBe(MAILS)
})

test('what leaves the row in place is told beside it, also at the edge of the window', async () => {
  // The subject is read first and the row then found by it, so `last` stays the same row even if
  // the order changes.
  const subject = await page.locator('.triage-row .triage-subject').last().textContent()
  const last = row(subject ?? '')
  await last.scrollIntoViewIfNeeded()
  await choose(subject ?? '', 'Mark unread')
  await notice().getByText('Marked 1 thread unread here').waitFor()
  const [above, below] = [await notice().boundingBox(), await last.boundingBox()]
  // The notice has to end above the row's top edge, as there is no room below the last one.
  expect((above?.y ?? 0) + (above?.height ?? 0)).toBeLessThan(below?.y ?? 0)
  expect(await changes()).toEqual([`Marked "${subject}" unread here`])
  await press('Shift+Tab', 'Enter')
  await notice().getByText('Reversed').waitFor()
  expect(await changes()).toEqual([])
  await press('Escape')
  expect(await hasFocus(last)).toBe(true)
})

test('agents work beside a row, and their results lead on', async () => {
  await choose('Plan 3', 'Draft a reply')
  await notice()
    .getByText(/^Draft ready/)
    .waitFor()
  await notice().getByRole('button', { name: 'Review draft' }).press('Enter')
  const reader = page.getByRole('dialog')
  await reader.getByText('1 draft waiting').waitFor()
  await press('Escape')
  await expect.poll(() => reader.count()).toBe(0)
  // Closing the reader must give the focus back to the row that the notice belonged to, not just
  // to the list.
  await expect.poll(() => hasFocus(row('Plan 3'))).toBe(true)

  // The answer known so far has an empty `tasks`, so nothing can be found. The next one replaces
  // it for the same question before `Plan 7` is asked about.
  await choose('Plan 6', 'Find commitments')
  await notice()
    .getByText(/^No commitments found/)
    .waitFor()
  await press('Escape') // from the row, which has kept the focus
  expect(await notice().count()).toBe(0)
  agents.codex.know('What do you say?', { ...JUDGEMENT, tasks: [{ ...COMMITMENT, title: 'Answer' }] })
  await choose('Plan 7', 'Find commitments')
  await notice()
    .getByText(/^Found 1 commitment/)
    .waitFor()
})

test('a task that is being written outlives its row', async () => {
  await choose('Plan 8', 'New task')
  // Only half the title is typed before the row is taken away. The rest is typed afterwards, so
  // "Call Ana" comes out whole only if the dialog kept both its text and the focus.
  await page.keyboard.type('Call ')
  // Hides the thread past the interface and then asks for a refresh, as if the change had come
  // from elsewhere.
  await page.evaluate(`tolvane.triageQueue()
    .then((queue) => tolvane.setThreadHidden(queue.find(({ subject }) => subject === 'Plan 8').threadId, true))
    .then(() => dispatchEvent(new Event('tolvane:refresh')))`)
  await expect.poll(() => row('Plan 8').count()).toBe(0)
  await page.keyboard.type('Ana')
  await press('Enter')
  await expect.poll(changes).toContain('Added "Call Ana"')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  // The row that opened the dialog is gone, so the focus has to land on one of those that are
  // left.
  await expect.poll(() => page.locator('.triage-row:focus').count()).toBe(1)
})
