import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AgentMailbox } from '../testing/agent-mailbox.ts'
import { Chaser } from './chaser.ts'

// What becomes of a nudge and its task after the Chaser has written it, until the Chaser may ask again.

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 5, 9) }))
afterEach(() => void vi.useRealTimers())

const laterToday = () => void vi.advanceTimersByTime(3_600_000)
const tomorrow = () => void vi.advanceTimersByTime(24 * 3_600_000)

/** Ana owes the plan today, and a nudge to her waits in the composer. */
async function nudgedApp() {
  const mailbox = new AgentMailbox()
  const { db, journal } = mailbox
  const model = new FakeAnthropic()
  const chaser = new Chaser({ db, journal, provider: new ApiAdapter({ client: model.client }) })
  const [tasks, drafts, compose] = [new TaskRepo(db), new DraftRepo(db), new ComposeRepo(db)]
  const owed = (title: string, threadId: string, owner = 'Ana Keller') =>
    tasks.create({ title, threadId, owner, dueAt: '2026-03-05' })
  const threadId = mailbox.receive('Plan')
  const taskId = owed('Send the plan', threadId)
  model.know('Due:', { should_nudge: true, confidence: 0.9, body: 'Where is it?' })
  /** Gives the waiting nudge, as the composer has it. */
  const chase = async () => {
    await chaser.run()
    for (const draft of drafts.withoutCopy())
      compose.importLegacy({ ...draft, mode: 'nudge', origin: 'chaser' } as never)
    return compose.liveForThread(threadId)[0]
  }
  const nudge = await chase()
  /** What the user sees of the nudge and its task, and whether the Chaser may ask today. */
  const state = () => ({
    nudge: compose.byId(nudge.id)?.state,
    task: tasks.detail(taskId)?.status,
    isDue: tasks.chaseable().some(({ id }) => id === taskId),
  })
  laterToday()
  return { mailbox, journal, model, chaser, tasks, drafts, compose, owed, chase, threadId, taskId, nudge, state }
}

type App = Awaited<ReturnType<typeof nudgedApp>>

const WAITS = { nudge: 'editing', task: 'nudge_queued', isDue: false }
const WITHDRAWN = { nudge: 'discarded', task: 'assigned', isDue: true }

test.each<[string, (app: App) => void, object]>([
  ['mail from others withdraws a nudge', ({ mailbox }) => void mailbox.receive('Plan'), WITHDRAWN],
  ['the user’s own mail does not', ({ mailbox }) => void mailbox.receive('Plan', { isFromMe: true }), WAITS],
  ['mail on another thread does not', ({ mailbox }) => void mailbox.receive('List'), WAITS],
  [
    'one that the user has changed stays',
    ({ mailbox, compose, nudge }) => {
      compose.save(nudge.id, nudge.revision, { bodyText: 'Ana, the plan?' })
      mailbox.receive('Plan')
    },
    WAITS,
  ],
  [
    'one that is being sent stays',
    ({ mailbox, compose, nudge }) => {
      compose.queueSend(nudge.id, nudge.revision)
      mailbox.receive('Plan')
    },
    { ...WAITS, nudge: 'queued' },
  ],
  [
    'a finished task withdraws its nudge',
    ({ tasks, taskId }) => void tasks.complete(taskId),
    { nudge: 'discarded', task: 'done', isDue: false },
  ],
  [
    'one that is open again can be chased again',
    ({ tasks, taskId }) => {
      const { previousStatus = 'open' } = tasks.complete(taskId) ?? {}
      tasks.reopen(taskId, previousStatus)
    },
    WITHDRAWN,
  ],
  ['another owner is asked anew', ({ tasks, taskId }) => void tasks.setOwner(taskId, 'Ben'), WITHDRAWN],
  [
    'nobody is asked for what the user has taken back',
    ({ tasks, taskId }) => void tasks.setOwner(taskId, null),
    { nudge: 'discarded', task: 'assigned', isDue: false },
  ],
  [
    'more time is given',
    ({ tasks, taskId }) => void tasks.setDue(taskId, '2026-03-06'),
    { nudge: 'discarded', task: 'assigned', isDue: false },
  ],
])('%s', async (_, happens, expected) => {
  const app = await nudgedApp()
  expect(app.state()).toEqual(WAITS)
  happens(app)
  expect(app.state()).toEqual(expected)
})

test('whoever is writing in a nudge while it is withdrawn takes it up again, and loses no word', async () => {
  const { mailbox, compose, drafts, nudge, state, threadId } = await nudgedApp()
  mailbox.receive('Plan')
  expect(() => compose.queueSend(nudge.id, nudge.revision)).toThrow('This draft was withdrawn')
  expect(state()).toEqual(WAITS)
  expect(drafts.liveOnThread(threadId)).toMatchObject([{ stale: 1 }]) // whoever opens it later is told
  mailbox.receive('Plan')
  const saved = compose.save(nudge.id, nudge.revision, { bodyText: 'Thank you. And the list?' })
  expect(saved).toMatchObject({ state: 'editing', bodyText: 'Thank you. And the list?' })
  expect(state()).toEqual(WAITS)
  expect(drafts.liveFor(threadId, 'nudge')?.id).toBe(nudge.id)
  compose.discard(nudge.id)
  expect(() => compose.save(nudge.id, compose.mustById(nudge.id).revision, { bodyText: 'Hm' })).toThrow('no longer')
})

test('a nudge that is taken up again takes the place of one that the Chaser has written since', async () => {
  const { mailbox, compose, nudge, chase, state } = await nudgedApp()
  mailbox.receive('Plan')
  const newer = await chase()
  compose.save(nudge.id, nudge.revision, { bodyText: 'Thank you. And the list?' })
  expect(state()).toEqual(WAITS)
  expect(compose.byId(newer.id)?.state).toBe('discarded')
})

test.each<[string, (app: App) => void]>([
  ['sent', ({ drafts, nudge }) => drafts.setState(nudge.id, 'sent')],
  ['discarded', ({ compose, nudge }) => void compose.discard(nudge.id)],
])('a nudge that was %s no longer waits, and the next comes with a new date or after an answer', async (_, ends) => {
  const { mailbox, tasks, taskId, state, ...app } = await nudgedApp()
  ends({ mailbox, tasks, taskId, state, ...app })
  expect(state()).toMatchObject({ task: 'assigned', isDue: false })
  tomorrow()
  expect(state()).toMatchObject({ isDue: false })
  tasks.setDue(taskId, '2026-03-06')
  expect(state()).toMatchObject({ isDue: true })
})

test.each<[string, (app: App) => void]>([
  [
    'the user throws away the nudge that it has overtaken',
    ({ mailbox, compose, nudge }) => {
      compose.save(nudge.id, nudge.revision, { bodyText: 'Ana, the plan?' })
      mailbox.receive('Plan')
      compose.discard(nudge.id)
    },
  ],
  [
    'the task counted as finished when it came',
    ({ mailbox, tasks, drafts, taskId, nudge }) => {
      drafts.setState(nudge.id, 'sent')
      const { previousStatus = 'open' } = tasks.complete(taskId) ?? {}
      laterToday()
      mailbox.receive('Plan')
      tasks.reopen(taskId, previousStatus)
    },
  ],
])('an answer lets the Chaser ask again on another day, also if %s', async (_, happens) => {
  const app = await nudgedApp()
  happens(app)
  expect(app.state()).toMatchObject({ task: 'assigned', isDue: false })
  tomorrow()
  expect(app.state()).toMatchObject({ isDue: true })
})

test('"I am on it" brings no other nudge on the same day', async () => {
  const { mailbox, drafts, nudge, state } = await nudgedApp()
  drafts.setState(nudge.id, 'sent')
  laterToday()
  mailbox.receive('Plan', { bodyText: 'Thanks, I am on it.' })
  expect(state()).toMatchObject({ task: 'assigned', isDue: false })
  tomorrow()
  expect(state()).toMatchObject({ isDue: true })
})

test('what needs no nudge is asked about once a day and after new mail, or when the user asks', async () => {
  const { mailbox, model, chaser, tasks, owed } = await nudgedApp()
  const [list, racks] = [mailbox.receive('List'), mailbox.receive('Racks')]
  const [sent, built] = [owed('Send the list', list), owed('Build the racks', racks, 'Ben')]
  model.know('Task:', { should_nudge: false, body: '', skipped_because: 'It has arrived' })
  const unasked = () => tasks.chaseableUnasked().map(({ id }) => id)
  expect(unasked()).toEqual([sent, built])
  expect(await chaser.runTasks(unasked())).toMatchObject({ scanned: 2, skipped: 2 })
  expect(unasked()).toEqual([])
  expect(tasks.chaseable()).toHaveLength(2)

  laterToday()
  mailbox.receive('List')
  expect(unasked()).toEqual([sent])
  const late = owed('Paint the racks', racks, 'Ana')
  expect(unasked()).toEqual([late, sent])
  tomorrow()
  expect(unasked()).toEqual([late, sent, built])
})

test('a nudge that the user undid comes back on another day, for another date, or when the user asks', async () => {
  const { mailbox, journal, tasks, drafts, nudge, taskId } = await nudgedApp()
  const unasked = () => tasks.chaseableUnasked().map(({ id }) => id)
  await journal.undo(drafts.byId(nudge.id)?.action_id ?? '')
  mailbox.receive('List')
  expect(unasked()).toEqual([])
  expect(tasks.chaseable()).toMatchObject([{ id: taskId }])
  tasks.setDue(taskId, '2026-03-04')
  expect(unasked()).toEqual([taskId])
  tasks.setDue(taskId, '2026-03-05')
  tomorrow()
  expect(unasked()).toEqual([taskId])
})

test('of several who owe something on one thread, each has a turn', async () => {
  const { tasks, compose, owed, chase, nudge, threadId, taskId } = await nudgedApp()
  const [list, racks] = [owed('Send the list', threadId, 'Ben'), owed('Build the racks', threadId, 'Eva')]
  const statuses = () => [taskId, list, racks].map((id) => tasks.detail(id)?.status)
  await chase()
  expect(statuses()).toEqual(['nudge_queued', 'assigned', 'assigned'])
  compose.discard(nudge.id)
  const next = await chase()
  expect(next.to).toEqual([{ name: 'Ben' }])
  expect(statuses()).toEqual(['assigned', 'nudge_queued', 'assigned'])
  compose.discard(next.id)
  expect((await chase()).to).toEqual([{ name: 'Eva' }])
})
