/*
 * Runs the mail window against a scripted Outlook mailbox and lets a queued message fail to go
 * out. It checks that the failure is told in an alert that nothing covers, that the list doesn't
 * shift under the pointer, and that the keyboard still has a place to go once the alert has
 * closed. The cases share one window and mailbox, so each first puts back what the one before it
 * changed.
 */
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ScriptedRoute } from '../../../main/agents/testing/agents-app.ts'

const MAILS = 30

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page

beforeAll(async () => {
  const model = new ScriptedRoute()
  const judgement = { category: 'needs_decision', reply_by: null, confidence: 0.9, safety: false }
  // The mails all carry this same text, so one scripted judgement serves them all and puts each
  // among the decisions.
  model.know('What do you say?', { ...judgement, should_draft: false, tasks: [] })
  const fill = (mailbox: typeof mail.service.mailbox) => {
    for (let i = 1; i <= MAILS; i++) mailbox.add({ subject: `Plan ${i}`, text: 'What do you say?' })
  }
  mail = await openMailWindow('microsoft', fill, { adapters: { 'codex-cli': model } })
  page = mail.page
  const judged = () => page.evaluate<number>('tolvane.triageCounts().then(({ all }) => all)')
  // The triage list is complete only when all 30 are judged. Rows arriving later could move the
  // one that is measured.
  await vi.waitUntil(async () => (await judged()) === MAILS, { timeout: WAIT_LIMIT_MS })
  await page.reload() // it looks only once a minute whether there is a mailbox
})
afterAll(() => mail.end())

test.each([
  ['mail', '[data-thread-id]', 1440],
  ['triage', '.triage-row', 1440],
  ['triage', '.triage-row', 760],
])('in %s, what didn’t get out is told in sight, and the row under the pointer stays', async (view, rows, width) => {
  // The case before left the service failing; the new draft has to be set up with it working
  // again.
  mail.service.fault = () => null
  await page.setViewportSize({ width, height: 640 })
  await page.locator(`[data-item=${view}]`).click()
  const row = page.locator(rows).nth(3)
  await row.hover()
  await page.evaluate(`tolvane.createComposeDraft({ mode: 'new' })
    .then(({ id, revision }) => tolvane.saveComposeDraft({
      id, expectedRevision: revision, to: [{ name: '', address: 'ben@example.com' }], subject: 'Party', bodyText: 'Come!',
    }))
    .then(({ id, revision }) => tolvane.queueComposeSend(id, revision))
    .then(() => dispatchEvent(new Event('tolvane:refresh')))`)
  await page.waitForTimeout(300)
  // Measured after the draft is queued and before the service fails, so a difference can only come
  // from what follows.
  const before = await row.boundingBox()
  mail.service.fault = () => 'no answer'
  await mail.undoTimeOver()

  const told = page.getByRole('alert').filter({ hasText: '“Party”: Not sent — There is no connection to Outlook.' })
  await told.waitFor()
  await page.waitForTimeout(300) // the list settles
  // Being in the document isn't enough: the topmost element at the middle of the alert must be the
  // alert itself or something inside it.
  const isInFront = told.evaluate((note) => {
    const { left, top, width, height } = note.getBoundingClientRect()
    return note.contains(note.ownerDocument.elementFromPoint(left + width / 2, top + height / 2))
  })
  expect(await isInFront).toBe(true)
  expect(await row.boundingBox()).toEqual(before)

  await told.getByRole('button', { name: 'Open Drafts' }).press('Enter')
  await told.waitFor({ state: 'detached' })
  await page.locator('[data-draft-id]').first().waitFor()
  await page.keyboard.press('Tab')
  // The button that had the focus is gone with its alert. The next Tab must land on something
  // within main, not outside it.
  expect(await page.locator('main :focus').count()).toBe(1)
})
