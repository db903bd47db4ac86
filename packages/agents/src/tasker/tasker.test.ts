/*
 * Runs the `Tasker` on a mailbox in memory with a scripted model, and checks the task list, the
 * journal and the counts that come back. `model.next` lines up answers in order, while
 * `model.know` ties one to a subject. Most tests go through a first run, a change by the user and
 * a second run, since the rules on repeated finds only show there.
 */
import { DEFAULT_PROFILE } from '@tolvane/core/repos/settings/profile.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { expect, test } from 'vitest'
import { AgentMailbox } from '../testing/agent-mailbox.ts'
import { normaliseDue } from './task-candidate.ts'
import { Tasker } from './tasker.ts'

/**
 * Both taskers share one store and one journal, so `asked` sees what `tasker` has made, and they
 * differ in `isAsked` alone.
 */
function tasking() {
  const mailbox = new AgentMailbox()
  const { db, journal } = mailbox
  const model = new FakeAnthropic()
  const provider = new ApiAdapter({ client: model.client })
  const profile = { ...DEFAULT_PROFILE, role: 'CFO' }
  // Months count from 0, so this is 31 March, 23:30 local time. West of Greenwich it is already 1
  // April in UTC, so a date line taken from UTC would fail there.
  const options = { db, journal, provider, profile, now: () => new Date(2026, 2, 31, 23, 30) }
  const asked = new Tasker({ ...options, isAsked: true })
  return { ...mailbox, mailbox, model, tasker: new Tasker(options), asked, tasks: new TaskRepo(db) }
}

/**
 * `rest` is spread last, so a test names only the fields that matter to it. The confidence of 0.9
 * is above the floor.
 */
const task = (title: string, rest: object = {}) => ({
  title,
  owner: null,
  due_at: null,
  needs_decision: false,
  confidence: 0.9,
  evidence: 'I will send it.',
  ...rest,
})

// Of five entries two are sure and one falls below the floor. The blank title and the bare string
// are dropped before any counting, so they show up in neither `created` nor `declined`.
test('sure commitments become tasks, the others are told in one entry', async () => {
  const { mailbox, model, tasker, tasks, journal } = tasking()
  const threadId = mailbox.receive('Rates')
  mailbox.judge(threadId)
  mailbox.judge(mailbox.receive('News'), 'fyi')
  model.next({
    says: {
      tasks: [
        task('Send the list', { owner: ' Ana Keller ', due_at: '2026-04-03' }),
        task('x'.repeat(200), { confidence: 0.7, owner: 'the CFO', needs_decision: true, due_at: 'in 2 weeks' }),
        task('Maybe', { confidence: 0.5 }),
        task(' '),
        'odd',
      ],
    },
  })
  expect(await tasker.run()).toMatchObject({ scanned: 1, created: 2, declined: 1, failures: [] })
  // The 200 letters are clipped to 139 and an ellipsis, 140 in all. "the CFO" is the user by the
  // role in the profile, so the owner is null, and "in 2 weeks" names no day.
  expect(tasks.forThread(threadId)).toMatchObject([
    { title: 'Send the list', owner: 'Ana Keller', dueAt: '2026-04-03', status: 'assigned' },
    { title: `${'x'.repeat(139)}…`, owner: null, dueAt: null, status: 'needs_decision' },
  ])
  expect(mailbox.summaries()).toEqual([
    'Created "Send the list" for Ana Keller, due 2026-04-03 from "Rates"',
    `Created "${'x'.repeat(59)}…" from "Rates"`,
    'Declined 1 possible commitment in "Rates" — below the confidence floor',
  ])
  expect(model.requests[0].messages[0].content).toMatch(/^Today is Tue Mar 31 2026 \(2026-03-31\)\.\n\nSubject: Rates/)
  expect(tasks.pendingCount()).toBe(0)
  // The journal gives the newest first, so the last entry is the making of "Send the list". Its
  // undo leaves the other task alone.
  await journal.undo(journal.recent().at(-1)?.id ?? '')
  expect(tasks.forThread(threadId)).toHaveLength(1)
})

test('a thread without commitments is read once; whoever names it has it read again', async () => {
  const { mailbox, model, tasker, tasks } = tasking()
  const threadId = mailbox.receive('Lunch')
  mailbox.judge(threadId)
  // The second answer is still waiting after the second run, since that run finds the queue empty
  // and asks nothing. `runThreads` goes past the queue and uses it up.
  model.next({ says: { tasks: [] } }, { says: { tasks: [task('Book a table')] } })
  await tasker.run()
  expect(await tasker.run()).toMatchObject({ attempted: 0 })
  expect(await tasker.runThreads([threadId])).toMatchObject({ created: 1 })
  expect(tasks.forThread(threadId)).toMatchObject([{ title: 'Book a table' }])
})

test('one more mail makes none of the tasks again, whatever has become of them', async () => {
  const { mailbox, model, tasker, tasks, journal } = tasking()
  const threadId = mailbox.receive('Rates')
  const plan = task('Send the plan', { owner: 'Ana Keller', due_at: '2026-04-03' })
  const found = [task('Send the list'), plan, task('Call Ben'), task('Book a room')]
  mailbox.judge(threadId)
  // "send the list." and "Send the list" come to the same key, so five entries make four tasks.
  // The later one takes the place of the earlier, and its spelling is kept.
  model.next({ says: { tasks: [task('send the list.'), ...found] } })
  await tasker.run()
  const [list, planned, call, room] = tasks.forThread(threadId)
  // Each task meets a different fate: finished, moved, handed over, undone. The comparison uses
  // the tasks as they were first written down, so none of these makes a repeated find look new.
  tasks.complete(list.id)
  tasks.setDue(planned.id, '2026-05-01')
  tasks.setOwner(call.id, 'Ben')
  await journal.undo(room.actionId ?? '')

  mailbox.receive('Rates')
  mailbox.judge(threadId)
  // The due date is part of the key, so the same work with another date counts as a new
  // commitment. It is the one task that the second run creates.
  const moved = { ...plan, due_at: '2026-04-09' }
  const reworded = [task('send the  list.'), { ...plan, owner: 'Ana Keller <ana@kestrel.example>' }, ...found.slice(2)]
  model.next({ says: { tasks: [...reworded, moved] } })
  expect(await tasker.run()).toMatchObject({ scanned: 1, created: 1, declined: 0 })
  expect(tasks.forThread(threadId).map(({ title, dueAt }) => [title, dueAt])).toEqual([
    ['Send the list', null],
    ['Send the plan', '2026-05-01'],
    ['Call Ben', null],
    ['Send the plan', '2026-04-09'],
  ])
})

test('whoever asks for tasks gets the undone ones again, and hears which there are', async () => {
  const { mailbox, model, tasker, asked, tasks, journal } = tasking()
  const threadId = mailbox.receive('Rates')
  model.know('Rates', { tasks: [task('Send the list'), task('Call Ben')] })
  await tasker.runThreads([threadId])
  const [list, call] = tasks.forThread(threadId)
  await journal.undo(call.actionId ?? '')
  tasks.complete(list.id)

  // The undone task is known but no longer standing, so the plain tasker passes over it, and only
  // `asked` makes it again. The finished one still stands, so it is reported by title.
  expect(await tasker.runThreads([threadId])).toMatchObject({ created: 0 })
  expect(await asked.runThreads([threadId])).toMatchObject({ created: 1, threads: [{ standing: ['Send the list'] }] })
  expect(tasks.forThread(threadId).map(({ title }) => title)).toEqual(['Send the list', 'Call Ben'])
})

test('what the user is to do is no task of somebody else, by whatever name the mail calls her', async () => {
  const { mailbox, model, tasker, tasks } = tasking()
  const from = { name: 'Maria Soler', address: 'maria@kestrel.example' }
  // The user's names are learnt from mail that she sent, here in another conversation, because
  // they are looked up by mailbox and not by thread.
  mailbox.receive('Yesterday', { isFromMe: true, from, bodyText: 'See you.' })
  const threadId = mailbox.receive('Minutes')
  // Spacing, capitals and an address behind the name make no difference. One other letter does:
  // "Mario Soler" stays somebody else.
  const owners = ['maria  soler', 'Maria Soler <maria@kestrel.example>', 'Maria@kestrel.example', 'Mario Soler']
  model.know('Minutes', { tasks: owners.map((owner, index) => task(`Item ${index}`, { owner })) })
  await tasker.runThreads([threadId])
  expect(tasks.forThread(threadId).map(({ owner }) => owner)).toEqual([null, null, null, 'Mario Soler'])
  expect(model.requests[0].messages[0].content).toContain('Maria Soler')
})

// The first date doesn't exist but has the shape of one, so it is kept. The second only loses its
// outer spaces. Whatever isn't a string gives null.
test.each([
  ['2026-02-31', '2026-02-31'],
  [' 2026-04-03T09:00:00+02:00 ', '2026-04-03T09:00:00+02:00'],
  ['Friday', null],
  ['in 2 weeks', null],
  ['ASAP', null],
  [7, null],
])('a due date of %j is kept as %j', (given, kept) => {
  expect(normaliseDue(given)).toBe(kept)
})
