/*
 * Follows the user's changes to tasks from the bridge down to the rows and the journal. Each test
 * starts from the same three tasks in an application of its own. One table of changes must each
 * write a single journal entry that a restarted application can undo; a second table must write
 * nothing at all. The remaining tests cover refused titles, changes accepted from the assistant,
 * the task lists and the calendar.
 */
import { expect, test } from 'vitest'
import type { TaskCalls } from '#shared/bridge.ts'
import { setTaskOwnerAction } from '../actions/task-actions.ts'
import { type OpenApp, openApp } from './testing/open-app.ts'

/**
 * Undo has to bring back this very text, not the same moment written another way, such as 06:30 in
 * UTC.
 */
const DUE = '2026-03-08T01:30:00.250-05:00' // as it was entered, offset and all

/** Ana owes the report, the user has the other two, and the old one is done. */
function appWithTasks() {
  const app = openApp()
  const { db, tasks } = app.services
  // Made through the repository and not through the actions, so the journal is still empty when a
  // test begins.
  const ids = {
    report: tasks.create({ title: 'Report', owner: 'Ana', dueAt: DUE, details: 'Two pages' }),
    offer: tasks.create({ title: 'Offer' }),
    old: tasks.create({ title: 'Old', owner: 'Ben' }),
  }
  tasks.addNote(ids.report, 'Asked her twice.')
  // A completion time in the past, down to the millisecond. Undoing a reopening must restore it,
  // and a time taken at the moment of the undo would not match.
  tasks.restoreCompleted(ids.old, '2026-03-01T08:00:00.123Z')
  // Whole rows of both tables, ordered by id, so that a comparison notices any column that
  // changed. It takes another application because the restarted one has its own database handle.
  const stored = (later: OpenApp = app) =>
    ['task', 'task_note'].map((table) => later.services.db.prepare(`SELECT * FROM ${table} ORDER BY id`).all())
  return { ...app, ids, stored, db }
}

type Ids = ReturnType<typeof appWithTasks>['ids']
/**
 * Gives the id of the journal entry, or null when nothing was written.
 */
type Change = (tolvane: TaskCalls, ids: Ids) => Promise<string | null>

// The first text of a row names the test and is also the summary expected in the journal. Owner
// and title lose their outer spaces there, and a due date that is blank clears the old one.
test.each<[string, Change]>([
  ['Completed "Report"', (tolvane, { report }) => tolvane.completeTask(report)],
  ['Reopened "Old"', (tolvane, { old }) => tolvane.reopenTask(old)],
  ['Handed "Offer" to Ana', (tolvane, { offer }) => tolvane.setTaskOwner(offer, ' Ana ')],
  ['Took "Report" back', (tolvane, { report }) => tolvane.setTaskOwner(report)],
  ['Moved "Report" to 2026-03-08', (tolvane, { report }) => tolvane.setTaskDue(report, '2026-03-08T09:30')],
  ['Cleared the due date on "Report"', (tolvane, { report }) => tolvane.setTaskDue(report, ' ')],
  ['Updated the details for "Report"', (tolvane, { report }) => tolvane.setTaskDetails(report, 'Three pages')],
  ['Cleared the details for "Report"', (tolvane, { report }) => tolvane.setTaskDetails(report)],
  ['Added a note to "Report"', (tolvane, { report }) => tolvane.addTaskNote(report, 'She will send it.')],
  ['Added "Call Ben"', (tolvane) => tolvane.createTask({ title: ' Call Ben ' })],
  [
    'Added "Call Ben" for Ana',
    (tolvane) => tolvane.createTask({ title: 'Call Ben', owner: 'Ana', dueAt: '2026-03-08' }),
  ],
])('%s: a later process can undo it', async (summary, change) => {
  const { tolvane, services, ids, stored, restart } = appWithTasks()
  const before = stored()
  const actionId = await change(tolvane, ids)
  // Without this, a change that did nothing would pass the comparison after the undo.
  expect(stored()).not.toEqual(before)
  expect(services.journal.recent()).toMatchObject([{ id: actionId, agent: 'system', summary }])

  // The undo runs in a restarted application, so it can rest only on what was stored and not on
  // anything held in memory.
  const later = await restart()
  await later.tolvane.undoAction(actionId ?? '')
  // Everything must be as it was, so a task that was created has to be gone again, and an added
  // note too.
  expect(stored(later)).toEqual(before)
})

// These ask for what is already so, or for what can't be done. A blank owner means the user, 'Two
// pages ' counts as the stored 'Two pages', and an id inside an array names no task.
test.each<[string, Change]>([
  ['completed', (tolvane, { old }) => tolvane.completeTask(old)],
  ['open', (tolvane, { offer }) => tolvane.reopenTask(offer)],
  ["Ana's", (tolvane, { report }) => tolvane.setTaskOwner(report, 'Ana')],
  ["the user's", (tolvane, { offer }) => tolvane.setTaskOwner(offer, ' ')],
  ['due then', (tolvane, { report }) => tolvane.setTaskDue(report, DUE)],
  ['without a due date', (tolvane, { offer }) => tolvane.setTaskDue(offer)],
  ['described so', (tolvane, { report }) => tolvane.setTaskDetails(report, 'Two pages ')],
  ['without a note to add', (tolvane, { report }) => tolvane.addTaskNote(report, ' ')],
  ['gone', (tolvane) => tolvane.completeTask('gone')],
  ['not named by a text', (tolvane, { offer }) => tolvane.completeTask([offer] as never)],
  ['without a title', (tolvane) => tolvane.createTask({ title: ' ' })],
  ['on a thread that is gone', (tolvane) => tolvane.createTask({ title: 'Call Ben', threadId: 'gone' })],
])('nothing is written for a task that is %s', async (_state, change) => {
  const { tolvane, services, ids, stored } = appWithTasks()
  const before = stored()
  expect(await change(tolvane, ids)).toBeNull()
  expect(stored()).toEqual(before)
  expect(services.journal.recent()).toEqual([])
})

// A title that is not a text is refused with a sentence, unlike the blank title above, which gives
// null.
test('a task needs words for a title', async () => {
  const { tolvane } = appWithTasks()
  await expect(tolvane.createTask({ title: 7 } as never)).rejects.toThrow('A task needs a title.')
  await expect(tolvane.createTask(null as never)).rejects.toThrow('A task needs a title.')
})

test('what the user accepts from the assistant is told and recorded as such', async () => {
  const { db, services, ids } = appWithTasks()
  const { journal } = services
  // Calls the action directly, with the assistant as agent and the answer it came from, since the
  // handlers record everything as 'system'.
  const accept = (taskId: string, owner?: string) =>
    setTaskOwnerAction({ db, journal, agent: 'vesk', fromChat: 'answer-1' }, taskId, owner)

  const handed = accept(ids.offer, 'Ana')
  expect(handed).toEqual({ found: true, changed: true, summary: 'Assigned to Ana.', actionId: expect.any(String) })
  // The entry keeps the owner before the change beside the new one; null stands for the user.
  expect(journal.recent()).toMatchObject([
    { agent: 'vesk', payload: '{"owner":"Ana","previousOwner":null,"fromChat":"answer-1"}' },
  ])
  // No actionId here, as a change that alters nothing leaves nothing to undo.
  const unchanged = { found: true, changed: false, summary: 'Already assigned to Ana — nothing changed.' }
  expect(accept(ids.offer, 'Ana')).toEqual(unchanged)
  expect(accept('gone')).toEqual({ found: false, changed: false, summary: 'That task is no longer here.' })
})

test('a group of tasks that is not known is the user’s own', async () => {
  const { tolvane, ids } = appWithTasks()
  const titles = async (group?: unknown) => (await tolvane.tasks(group as 'mine')).map(({ title }) => title)
  // 'Overdue' with a capital is not a known group, so the user's own open tasks come back. Report
  // is Ana's and Old is done, which leaves Offer.
  expect(await titles('Overdue')).toEqual(['Offer'])
  expect(await titles('delegated')).toEqual(['Report'])
  expect(await titles('done')).toEqual(['Old'])
  expect(await tolvane.taskDetail(ids.report)).toMatchObject({ owner: 'Ana', notes: [{ body: 'Asked her twice.' }] })
  expect(await tolvane.taskDetail('gone')).toBeNull()
})

test('the calendar lays out the tasks of the days that are asked for', async () => {
  const { tolvane } = appWithTasks()
  // Report is due on 8 March, within the range. Offer has no due date and is listed apart, and Old
  // is left out because completed tasks were not asked for.
  const week = await tolvane.calendarRange({ startDay: '2026-03-02', endDay: '2026-03-10', includeCompleted: false })
  expect(week.entries.map(({ title }) => title)).toEqual(['Report'])
  expect(week.unscheduled.map(({ title }) => title)).toEqual(['Offer'])
  await expect(tolvane.calendarRange({} as never)).rejects.toThrow('Calendar dates must use YYYY-MM-DD.')
})
