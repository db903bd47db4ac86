/*
 * Follows the offers in an answer of Vesk from `offered` to `applied` or `declined`, with the
 * app's own services and a scripted model. `appWithOffers` sets up one thread with a judgement and
 * a task, and gets sixteen offers from a single answer. The tests then take, decline or undo them
 * by kind, and compare the sentence for the user, the stored state and a snapshot of all that
 * could have changed. The offers share one thread and one task, so taking one can make others
 * stale, and the order of the calls matters.
 */
import { PROPOSAL_KINDS } from '@tolvane/agents/vesk/proposal-kinds.ts'
import { addDays, localDay } from '@tolvane/core/days.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { LimitExhaustedError } from '@tolvane/providers/provider-errors.ts'
import { expect, test } from 'vitest'
import { agentsApp } from '../testing/agents-app.ts'

/** One offer of each kind, in the order of the kinds. */
const OFFERS = [
  { kind: 'remember_rule', text: 'Answer Ana first.' },
  { kind: 'remember_fact', statement: 'Ana owns the rates.', category: 'person', confidence: 'medium' },
  { kind: 'refile', category: 'waiting', reason: 'Ana has the next move.' },
  { kind: 'hide' },
  { kind: 'snooze', until: 'tomorrow' },
  { kind: 'complete' },
  { kind: 'mark_unread' },
  { kind: 'new_task', title: 'Book a room', owner: 'Ben', due_at: '2026-09-01' },
  { kind: 'draft_reply', draft_instructions: 'Say that Friday suits us.' },
  { kind: 'find_tasks' },
  { kind: 'update_task_details', details: 'Both sites.' },
  { kind: 'add_task_note', note_body: 'She called.' },
  { kind: 'set_task_owner', owner: 'Ana' },
  { kind: 'set_task_due', due_at: '2026-08-20' },
  { kind: 'complete_task' },
  { kind: 'reopen_task' },
].map((offer) => ({ ...offer, label: `Do it: ${offer.kind}` }))

/** Vesk has answered a question about a task, whose mail the Reviewer has judged, and offers all that it can. */
async function appWithOffers() {
  const app = agentsApp()
  const { services, tolvane, route } = app
  const { db, triage, tasks, memory } = services
  app.receive('Rates')
  const threadId = db.prepare<[], string>('SELECT id FROM thread').pluck().get() ?? ''
  const reviewed = { threadId, urgencyScore: 70, category: 'needs_reply', confidence: 0.9, safety: true } as const
  triage.classify({ ...reviewed, reasoning: 'She asks for the list.' })
  const taskId = tasks.create({ title: 'Confirm the rates', threadId })
  // The scripted answer has to be known before the question is asked.
  route.know('What now?', { reply: 'All of this.', proposals: OFFERS })
  // The question is put about the task alone. Offers that need a thread still have one, since the
  // task was created on it.
  const { turn } = await tolvane.askVesk(null, 'What now?', [], taskId)
  // The kind can serve as the key because the answer offers each kind once. A kind that is not
  // among them gives an undefined id, which `apply('gone')` below relies on.
  const ids = Object.fromEntries((turn?.proposals ?? []).map(({ kind, id }) => [kind, id]))
  return {
    ...app,
    threadId,
    taskId,
    apply: (kind: string) => tolvane.applyProposal(ids[kind]),
    decline: (kind: string) => tolvane.declineProposal(ids[kind]),
    async stateOf(kind: string) {
      // Reads the history again, so the state is the stored one and not that of the `turn`
      // received above.
      const history = await tolvane.chatHistory(null, taskId)
      return history.at(-1)?.proposals.find((proposal) => proposal.kind === kind)?.state
    },
    /** All that a proposal can change. */
    everything: () => ({
      thread: db.prepare('SELECT status, tracked, snoozed_until, hidden_at, marked_unread_at FROM thread').get(),
      judgement: triage.current(threadId),
      tasks: tasks.forThread(threadId).map(({ id }) => tasks.detail(id)),
      rules: memory.activeRules(),
      facts: memory.list(),
      drafts: new DraftRepo(db).liveOnThread(threadId),
    }),
  }
}

test('each kind of change is made when the user takes it, and undone like any other', async () => {
  const { apply, everything, stateOf, tolvane, taskId, threadId, services } = await appWithOffers()
  const before = everything()
  const replies: string[] = []
  // `reopen_task` comes after `complete_task`, or it would find the task open and change nothing.
  // Each task change also gives the task a new revision; the later offers survive this because
  // `#settle` moves them on to it.
  for (const kind of PROPOSAL_KINDS) {
    const { applied, summary, error } = await apply(kind)
    // `toEqual` passes over undefined properties, so this holds just when there is no error. The
    // kind is included to show in a failure which one it was.
    expect({ kind, applied, error }).toEqual({ kind, applied: true })
    expect(await stateOf(kind)).toBe('applied')
    replies.push(summary)
  }
  expect(replies).toEqual([
    'Written. Every agent reads it from the next thread on.',
    'Remembered, and confirmed — you said it.',
    'Filed as waiting. It keeps its score of 70.',
    'Hidden. Your mailbox is unchanged.',
    `Put down until ${addDays(localDay(new Date()), 1)}.`,
    'Marked done.',
    'Back in bold here. Your mailbox is unchanged.',
    'Added "Book a room".',
    'Draft ready on the thread for review. Nothing was sent.',
    'Found 1 commitment.',
    'Working details updated.',
    'Progress note added.',
    'Assigned to Ana.',
    'Due 2026-08-20.',
    'Marked "Confirm the rates" done.',
    'Reopened "Confirm the rates".',
  ])

  const after = everything()
  expect(after.thread).toMatchObject({ status: 'completed', hidden_at: expect.any(String) })
  // Refiling replaces the reasoning by the reason of the offer, but keeps the score of 70 and the
  // safety mark of the first judgement.
  expect(after.judgement).toMatchObject({ reasoning: 'Ana has the next move.', urgency_score: 70, safety: 1 })
  // The first is from the setup, the second from `new_task`, the third from the Tasker's pass in
  // `find_tasks`.
  expect(after.tasks.map((task) => task?.title)).toEqual(['Confirm the rates', 'Book a room', 'Send the list'])
  expect(services.tasks.detail(taskId)).toMatchObject({ owner: 'Ana', dueAt: '2026-08-20', details: 'Both sites.' })
  expect(after.rules).toMatchObject([{ text: 'Answer Ana first.' }])
  const [answer] = services.chat.history(threadId, 1, taskId)
  const fact = { statement: 'Ana owns the rates.', confirmed: 1, source_label: 'you told Vesk', source_ref: answer.id }
  expect(after.facts).toMatchObject([fact])

  const entries = await tolvane.activity()
  expect(entries.filter(({ hasSideEffect }) => hasSideEffect)).toEqual([])
  // Sixteen kinds less the two hand-offs, `draft_reply` and `find_tasks`: their entries are
  // written by the agent that does the work, without `fromChat`.
  expect(entries.filter(({ payload }) => payload.fromChat === answer.id)).toHaveLength(14)
  // Taken in the order of the journal list, which is the reverse of that in the next test. The
  // entries of the hand-offs are undone too, so the draft and the found task go as well.
  for (const { id } of entries) await tolvane.undoAction(id)
  expect(everything()).toEqual(before)
})

test('undone in the wrong order, no thread has two judgements and no finished task is open', async () => {
  const { apply, everything, tolvane, services } = await appWithOffers()
  // Without `reopen_task` the task ends as done, so that undoing `complete_task` has something to
  // reopen.
  for (const kind of PROPOSAL_KINDS) if (kind !== 'reopen_task') await apply(kind)
  for (const { id } of (await tolvane.activity()).toReversed()) {
    await tolvane.undoAction(id)
    for (const task of everything().tasks) expect(task?.status === 'done').toBe(task?.completedAt !== null)
  }
  // Refiling has put a second judgement in place of the first. The one that nothing supersedes is
  // the current one.
  const current = services.db.prepare('SELECT count(*) FROM classification WHERE superseded_by IS NULL')
  expect(current.pluck().get()).toBe(1)
  expect(everything()).toMatchObject({ tasks: [{ owner: null, completedAt: null }], rules: [], facts: [], drafts: [] })
})

test('what was offered for other mail is refused, and stays on offer', async () => {
  const { apply, everything, stateOf, services } = await appWithOffers()
  // The new body no longer fits the revision stored with the offers. Sources are checked for every
  // kind and before the task, so even `complete_task` is refused with the sentence about mail.
  services.db.exec(`UPDATE message SET body_text = 'Forget it.'`)
  const before = everything()
  for (const kind of PROPOSAL_KINDS) {
    expect((await apply(kind)).error, kind).toMatch(/^One of the source emails changed/)
    expect(await stateOf(kind)).toBe('offered')
  }
  expect(everything()).toEqual(before)
})

test('what was offered for the task as it was is refused, but not for what was taken from the same answer', async () => {
  const { apply, tolvane, taskId } = await appWithOffers()
  expect(await apply('set_task_owner')).toMatchObject({ applied: true })
  expect(await apply('set_task_due')).toMatchObject({ applied: true })
  // This change does not come from an offer, so nothing moves the remaining offers on to the new
  // revision.
  await tolvane.setTaskDetails(taskId, 'Mine.')
  for (const kind of ['update_task_details', 'add_task_note', 'complete_task', 'reopen_task']) {
    expect((await apply(kind)).error, kind).toMatch(/^This task changed after this suggestion was made/)
  }
  expect(await tolvane.taskDetail(taskId)).toMatchObject({ details: 'Mine.', notes: [], completedAt: null })
  // Hiding needs the thread and not the task, so the task's revision is not looked at.
  expect(await apply('hide')).toMatchObject({ applied: true })
})

test('what is taken back leaves the other offers of its answer, but not when the task was changed by others', async () => {
  const { apply, tolvane, taskId } = await appWithOffers()
  const owner = await apply('set_task_owner')
  const due = await apply('set_task_due')
  // Before the undo, the open offers still had the task's current revision, so `takeBack` moves
  // them on to the one after it.
  await tolvane.undoAction(owner.actionId ?? '')
  expect(await apply('add_task_note')).toMatchObject({ applied: true })
  await tolvane.setTaskDetails(taskId, 'Mine.')
  // Here the edit has already parted the task from the revision of the offers. `takeBack` finds no
  // open offer that matches, leaves them as they are, and `complete_task` stays refused.
  await tolvane.undoAction(due.actionId ?? '')
  expect((await apply('complete_task')).error).toMatch(/^This task changed after this suggestion was made/)
})

test('while one is being applied it can be neither taken again nor declined, and others can', async () => {
  const { apply, decline, stateOf, route } = await appWithOffers()
  const { promise: thought, resolve: think } = Promise.withResolvers<void>()
  // The model's next answer waits for `think()`, which keeps the draft under way while the other
  // calls are made.
  route.next(thought)
  const drafting = apply('draft_reply')
  expect(await apply('draft_reply')).toMatchObject({ applied: false, error: 'That action is already running.' })
  // Does nothing, without an error, since the lock on this proposal is held. The lock goes by id,
  // so `hide` can be declined and `complete` taken meanwhile.
  await decline('draft_reply')
  await decline('hide')
  expect((await apply('hide')).error).toBe('You turned this one down.')
  expect(await apply('complete')).toMatchObject({ applied: true })
  think()
  expect(await drafting).toMatchObject({ applied: true })
  expect((await apply('draft_reply')).error).toBe('You have already taken this one.')
  await decline('draft_reply')
  expect(await stateOf('draft_reply')).toBe('applied')
  expect(route.requests.at(-1)?.messages[0].content).toContain('Say that Friday suits us.')
  expect((await apply('gone')).error).toBe('That suggestion is no longer here.')
})

test('what another agent could not do can be tried again, but a search that found nothing is done', async () => {
  const { apply, stateOf, route } = await appWithOffers()
  route.report = { available: false, reason: 'Nobody is signed in.' }
  expect((await apply('draft_reply')).error).toBe('Nobody is signed in.')
  expect(await stateOf('draft_reply')).toBe('offered')
  route.report = { available: true }
  // A spent limit is not put into `outcome.error`. With nothing made, `find_tasks` takes the
  // message from the first of the `failures` instead.
  route.next(new LimitExhaustedError('codex-cli', 'usage limit'))
  expect((await apply('find_tasks')).error).toMatch(/^Provider usage is exhausted/)
  expect(await stateOf('find_tasks')).toBe('offered')
  route.know('the list', { tasks: [] })
  // `applied` in the result tells whether anything changed, while the stored state tells that the
  // offer was taken. Hence false here and `applied` below.
  expect(await apply('find_tasks')).toEqual({ applied: false, summary: 'Nothing in it to track.' })
  expect(await stateOf('find_tasks')).toBe('applied')
})

test('a search names the tasks that are there already, and makes the undone ones again', async () => {
  const { apply, tolvane, threadId, services } = await appWithOffers()
  await tolvane.extractTasks(threadId)
  const summary = 'Nothing new in it. Already in Tasks: “Send the list”.'
  expect(await apply('find_tasks')).toEqual({ applied: false, summary })
  // The last task is the one that the Tasker found. Once undone it no longer counts as standing,
  // so the next search creates it anew.
  await tolvane.undoAction(services.tasks.forThread(threadId).at(-1)?.actionId ?? '')
  expect(await tolvane.extractTasks(threadId)).toMatchObject({ created: 1, standing: [] })
})

test('what is so already is not done again, but a held thread is filed nowhere yet', async () => {
  const { apply, tolvane, services, threadId } = await appWithOffers()
  const held = { threadId, urgencyScore: 40, category: 'waiting', confidence: 0.3, held: true } as const
  services.triage.classify(held)
  // The category is `waiting` already, but the judgement was held. Filing it lifts the hold, which
  // counts as a change; the 40 comes from this newer judgement, not the 70 of the setup.
  expect(await apply('refile')).toMatchObject({ applied: true, summary: 'Filed as waiting. It keeps its score of 40.' })
  expect(services.triage.current(threadId)).toMatchObject({ held: 0 })
  await tolvane.setThreadHidden(threadId, true)
  // Counted after the direct hiding, so that equal lengths at the end prove that neither of the
  // two offers wrote an entry.
  const entries = (await tolvane.activity()).length
  expect(await apply('hide')).toEqual({ applied: false, summary: 'Already hidden — nothing changed.' })
  expect(await apply('reopen_task')).toEqual({ applied: false, summary: 'Already open — nothing changed.' })
  expect(await tolvane.activity()).toHaveLength(entries)
})
