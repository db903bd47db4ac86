import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { expect, test } from 'vitest'
import { AgentMailbox } from '../testing/agent-mailbox.ts'
import type { PromptMessage } from '../thread/thread-messages.ts'
import { addressFor, daysLate } from './chase-target.ts'
import { Chaser } from './chaser.ts'

function chasing() {
  const mailbox = new AgentMailbox()
  const { db, journal } = mailbox
  const model = new FakeAnthropic()
  const provider = new ApiAdapter({ client: model.client })
  const chaser = new Chaser({ db, journal, provider, now: () => new Date(2026, 2, 5, 9) })
  const tasks = new TaskRepo(db)
  const owed = (title: string, dueAt: string, threadId = mailbox.receive(title)) =>
    tasks.create({ title, threadId, owner: 'ana  KELLER', dueAt })
  return { mailbox, journal, model, chaser, tasks, owed, drafts: new DraftRepo(db) }
}

const nudge = (body: string, rest: object = {}) => ({
  should_nudge: true,
  intent: 'Asks for it',
  body,
  confidence: 0.9,
  skipped_because: '',
  ...rest,
})

test('what is owed is asked for once, and undo lets it be asked for again', async () => {
  const { mailbox, journal, model, chaser, tasks, owed, drafts } = chasing()
  const [list, plan] = [owed('Send the list', '2026-03-02'), owed('Send the plan', '2026-03-05')]
  owed('Tomorrow', '2026-03-06')
  model.know('Send the list', nudge('Could you send it by Friday?'))
  model.know('Send the plan', nudge('', { should_nudge: false, skipped_because: 'It has arrived' }))
  expect(await chaser.run()).toMatchObject({ scanned: 2, nudged: 1, skipped: 1, failures: [] })
  expect(model.requests[0].messages[0].content).toContain('Due:    2026-03-02 (3 days late)')
  expect(model.requests[0].messages[0].content).toContain('Due:    2026-03-05 (today)')
  expect(mailbox.summaries()).toEqual([
    'Queued a nudge to ana  KELLER on "Send the list" — 3 days late',
    'Did not chase "Send the plan" — It has arrived',
  ])
  expect(tasks.byId(list)?.status).toBe('nudge_queued')
  const [draft] = drafts.live()
  expect(draft).toMatchObject({ kind: 'nudge', to: [{ name: 'ana  KELLER', address: 'ana@kestrel.example' }] })
  expect(await chaser.runTasks([list, plan])).toMatchObject({ scanned: 1 }) // what was declined, when the user asks

  await journal.undo(draft.actionId ?? '')
  expect(tasks.byId(list)?.status).toBe('assigned')
  expect(drafts.live()).toEqual([])
})

test.each<[string, (tasks: TaskRepo, id: string) => void]>([
  ['finished', (tasks, id) => tasks.complete(id)],
  ['given to somebody else', (tasks, id) => tasks.setOwner(id, 'Ben')],
  ['given more time', (tasks, id) => tasks.setDue(id, '2026-04-01')],
])('work that is %s while the model thinks gets no nudge', async (_, change) => {
  const { mailbox, model, chaser, tasks, owed, drafts } = chasing()
  const id = owed('Send the list', '2026-03-02')
  model.know('Send the list', nudge('Where is it?'))
  model.next({ meanwhile: () => change(tasks, id) })
  expect(await chaser.run()).toMatchObject({ scanned: 1, nudged: 0, skipped: 1, failed: 0 })
  expect(mailbox.summaries()).toEqual([])
  expect(drafts.live()).toEqual([])
})

test('a nudge that began to wait while the model thinks is replaced, and undo leaves a finished task alone', async () => {
  const { mailbox, journal, model, chaser, tasks, owed, drafts } = chasing()
  const threadId = mailbox.receive('Rates')
  const id = owed('Send the list', '2026-03-02', threadId)
  model.know('Rates', nudge('Where is it?'))
  model.next({ meanwhile: () => void drafts.create({ threadId, kind: 'nudge', to: [], bodyText: 'Ana?' }) })
  expect(await chaser.run()).toMatchObject({ nudged: 1 })
  expect(mailbox.summaries().at(-1)).toBe('Replaced an earlier nudge on "Send the list"')
  const [draft, ...others] = drafts.live()
  expect([draft.bodyText, others]).toEqual(['Where is it?', []])
  drafts.approve(draft.id)
  tasks.complete(id)
  await journal.undo(draft.actionId ?? '')
  expect(tasks.byId(id)?.status).toBe('done')
})

const wrote = (from_name: string, from_address: string) => ({ from_name, from_address }) as PromptMessage

test.each([
  ['Ana Keller <ana@kestrel.example>', { name: 'Ana Keller', address: 'ana@kestrel.example' }],
  ['ana@kestrel.example', { address: 'ana@kestrel.example' }],
  ['Ana <at home>', { name: 'Ana <at home>' }],
  ['Ana  Keller', { name: 'Ana  Keller', address: 'ANA@kestrel.example' }],
  ['Sam Ortiz', { name: 'Sam Ortiz' }],
  ['Nobody', { name: 'Nobody' }],
])('a nudge to "%s" goes to %j', (owner, recipient) => {
  const messages = [
    wrote('ana keller', 'ana@kestrel.example'),
    wrote('Ana Keller', 'ANA@kestrel.example'),
    wrote('Sam Ortiz', 'sam@one.example'),
    wrote('Sam Ortiz', 'sam@two.example'),
  ]
  expect(addressFor(owner, messages)).toEqual(recipient)
})

test.each([
  ['2026-03-05', 0],
  ['2026-03-04T23:59', 1],
  ['2026-02-28', 5],
  ['2026-04-01', 0],
  ['someday', 0],
])('on 5 March, what was due "%s" is %i days late', (dueAt, days) => {
  expect(daysLate(dueAt, new Date(2026, 2, 5, 0, 5))).toBe(days)
})
