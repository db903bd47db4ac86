/*
 * Drives a real mail window through one chat answer that carries an offer of each kind. The setup
 * seeds one mail and scripts what the agents reply, so that a task and a draft exist before the
 * test begins. The test accepts the offers one by one, comparing preview and stored state through
 * `held`, then undoes them in reverse and expects the state it started from. The two offers that
 * run agents come last, outside that comparison.
 */
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ScriptedRoute } from '../../../../main/agents/testing/agents-app.ts'

const JUDGEMENT = { category: 'needs_reply', reply_by: null, confidence: 0.9, safety: false, should_draft: true }
const COMMITMENT = {
  title: 'Send the list',
  owner: null,
  due_at: null,
  needs_decision: false,
  confidence: 0.9,
  evidence: '',
}

/** One offer of each kind. Each is labelled with its kind. */
const OFFERS = [
  { kind: 'remember_rule', text: 'Answer Ana first.' },
  { kind: 'remember_fact', statement: 'Ana owns the rates.', category: 'person', confidence: 'medium' },
  { kind: 'refile', category: 'waiting', reason: 'Ana has the next move.' },
  { kind: 'snooze', until: 'tomorrow' },
  { kind: 'mark_unread' },
  { kind: 'new_task', title: 'Book a room', owner: 'Ben', due_at: '2026-08-21T00:00:00' },
  { kind: 'draft_reply', draft_instructions: 'Say that Friday suits us.' },
  { kind: 'find_tasks' },
  { kind: 'update_task_details', details: 'Both sites.' },
  { kind: 'add_task_note', note_body: 'She called.' },
  { kind: 'set_task_owner', owner: 'Ana' },
  { kind: 'set_task_due', due_at: '2026-08-21T00:00:00' },
  { kind: 'complete_task' },
  { kind: 'reopen_task' },
  { kind: 'complete' },
  { kind: 'hide' },
].map((offer) => ({ ...offer, label: offer.kind }))

/**
 * Both are set in `beforeAll`; the helpers below read `page` only when called, so they may be
 * defined before it has a value.
 */
let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page

beforeAll(async () => {
  vi.stubEnv('TZ', 'Europe/Berlin') // a day that begins there is the one before in UTC
  const route = new ScriptedRoute()
  // The first answer belongs to the text of the seeded mail and the second to the question the
  // test asks, so both texts must stay as they are written there.
  route.know('Can you send it?', { ...JUDGEMENT, tasks: [COMMITMENT], body: 'Here it is.' })
  route.know('What now?', { reply: 'All of this.', proposals: OFFERS })
  mail = await openMailWindow('microsoft', (mailbox) => mailbox.add({ subject: 'Rates', text: 'Can you send it?' }), {
    adapters: { 'codex-cli': route },
  })
  page = mail.page
  // A live draft shows that the answer scripted for the mail has arrived. Without this wait the
  // test could look for the task too early.
  const drafted = () => page.evaluate<number>('tolvane.draftCounts().then(({ live }) => live)')
  await vi.waitUntil(async () => (await drafted()) > 0, { timeout: WAIT_LIMIT_MS })
})
afterAll(() => mail.end())

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * The exact match matters, since each offer is found by its label: a loose `complete` would find
 * `complete_task` as well.
 */
const offer = (kind: string) => page.locator('.chat-offer').filter({ has: page.getByText(kind, { exact: true }) })
const row = () => page.locator('.task-row', { hasText: 'Send the list' })
const ask = async (question: string) => {
  await page.getByRole('combobox', { name: 'Message Vesk' }).fill(question)
  await page.keyboard.press('Enter')
}
/**
 * The reload makes the window start afresh on the tasks. Vesk is then opened from the dialog of
 * the one task, which gives the offers about "the task in view" something to work on.
 */
const openChat = async () => {
  await page.evaluate(`location.hash = 'tasks'`)
  await page.reload()
  await row().getByRole('button').first().click()
  await page.getByRole('dialog').getByRole('button', { name: / Vesk/ }).click()
}

/** All that an offer can change, but what agents write. */
const held = () =>
  page.evaluate<object>(`(async () => {
    const tasks = (await Promise.all(['mine', 'delegated', 'done'].map((group) => tolvane.tasks(group)))).flat()
    const { id } = tasks.find(({ title }) => title === 'Send the list')
    const reads = [tolvane.taskDetail(id), tolvane.mailboxPage(), tolvane.triageQueue(), tolvane.rules(), tolvane.memoryList()]
    const [task, mail, queue, rules, facts] = await Promise.all(reads)
    return { task, titles: tasks.map(({ title }) => title).sort(), mail, queue, rules, facts }
  })()`)

/**
 * Berlin is two hours ahead of UTC in August, so the offered 2026-08-21T00:00:00 is stored as
 * 22:00 on the 20th, while the preview still has to say 2026-08-21.
 */
const DUE = '2026-08-20T22:00:00.000Z' // in Berlin the 21st

/** What the offer says that it would write, and what the store holds then. In an order in which each changes something. */
const CHANGES = [
  ['remember_rule', 'Answer Ana first.', { rules: [{ text: 'Answer Ana first.' }] }],
  ['remember_fact', 'Ana owns the rates.', { facts: [{ statement: 'Ana owns the rates.', confirmed: true }] }],
  [
    'refile',
    'Category: waiting\nReason: Ana has the next move.',
    { queue: [{ category: 'waiting', reasoning: 'Ana has the next move.' }] },
  ],
  ['mark_unread', '', { mail: [{ markedUnread: true }] }],
  ['new_task', 'Book a room\nOwner: Ben\nDue: 2026-08-21', { titles: ['Book a room', 'Send the list'] }],
  ['update_task_details', 'Both sites.', { task: { details: 'Both sites.' } }],
  ['add_task_note', 'She called.', { task: { notes: [{ body: 'She called.' }] } }],
  ['set_task_due', '2026-08-21', { task: { dueAt: DUE } }],
  ['set_task_owner', 'Ana', { task: { owner: 'Ana' } }],
  ['complete_task', 'Mark the task in view done.', { task: { completedAt: expect.any(String) } }],
  ['reopen_task', 'Reopen the task in view for active work.', { task: { completedAt: null } }],
  ['snooze', 'Tomorrow, calculated when you apply it.', { queue: [] }],
  ['complete', 'Mark the email thread done in TolvaneMail.', { mail: [{ status: 'completed' }] }],
  ['hide', '', { mail: [] }],
] as const

test('each kind of offer does what it says, and is undone like any other change', async () => {
  await openChat()
  await ask('What now?')
  // `hide` is the last of the offers, and the snapshot is taken once it is drawn and before
  // anything is pressed.
  await offer('hide').waitFor()
  const before = await held()
  for (const [kind, preview, after] of CHANGES) {
    // An empty string in `CHANGES` stands for no preview, so no paragraph may be drawn at all, not
    // even an empty one.
    expect(await offer(kind).locator('.chat-offer__preview > p').allTextContents()).toEqual(preview ? [preview] : [])
    await offer(kind).locator('.chat-offer__chip').click()
    // The undo button is the sign that the change has been made; reading the store before it
    // appears could find the old state.
    await button(`Undo: ${kind}`).waitFor()
    // Only the fields named in `CHANGES` are compared, but arrays must also agree in length, so
    // `queue: []` does mean an empty queue.
    expect(await held()).toMatchObject(after)
  }
  expect(await offer('set_task_due').textContent()).toContain('Due 2026-08-21.')
  await expect.poll(() => row().count()).toBe(0) // the task is Ana's
  // The latest change is undone first, so each undo meets the state that its own change left:
  // `complete_task`, for example, is undone only after `reopen_task`.
  for (const [kind] of CHANGES.toReversed()) {
    await button(`Undo: ${kind}`).click()
    await page.getByText(`${kind} — undone`, { exact: true }).waitFor()
  }
  await row().waitFor()
  // Here the whole state is compared, so anything that an undo leaves behind in what `held` reads
  // fails the test, whether or not `CHANGES` names it.
  expect(await held()).toEqual(before)

  // This offer and the next are checked by the message they end with, as they have no entry in
  // `CHANGES` and no undo here.
  await offer('draft_reply').locator('.chat-offer__chip').click()
  await page.getByText('Draft ready on the thread for review. Nothing was sent.').waitFor()
  await offer('find_tasks').locator('.chat-offer__chip').click()
  await page.getByText('Nothing new in it. Already in Tasks: “Send the list”.').waitFor()
})
