import { expect, test } from 'vitest'
import { drainAgents } from './drain-agents.ts'
import { agentsApp } from './testing/agents-app.ts'

/** What must never be, whatever has been undone so far. */
const UNSOUND = `
  SELECT 'two current judgements' FROM classification WHERE superseded_by IS NULL
   GROUP BY thread_id HAVING count(*) > 1
   UNION ALL
  SELECT 'finished, but ' || status FROM task WHERE completed_at IS NOT NULL AND status <> 'done'
   UNION ALL
  SELECT 'done, but not finished' FROM task WHERE completed_at IS NULL AND status = 'done'`

test.each([
  ['newest', false],
  ['oldest', true],
])('all that the agents and the user did can be undone, the %s first', async (_, isOldestFirst) => {
  const { tolvane, services, route, receive } = agentsApp()
  const { db, journal, tasks, triage } = services
  route.know('plan', { should_nudge: true })
  receive('plan', 'offer')
  const promise = tasks.create({ title: 'Send the plan', threadId: 'plan', owner: 'Ben', dueAt: '2026-01-05' })
  await drainAgents(services, 'sync')
  await tolvane.completeTask(promise)
  await tolvane.setTaskOwner(promise)
  await tolvane.reopenTask(promise)
  await tolvane.setTaskOwner(promise, 'Ana')
  await tolvane.completeTask(promise)
  receive('plan', 'offer') // both are judged anew
  await drainAgents(services, 'sync')
  expect([triage.counts().all, tasks.counts().open, (await tolvane.composeDrafts()).length]).toEqual([2, 2, 2])

  const actions = journal.recent().filter(({ inverse_payload }) => inverse_payload !== null)
  for (const { id } of isOldestFirst ? actions.toReversed() : actions) {
    await tolvane.undoAction(id)
    expect(db.prepare(UNSOUND).pluck().all()).toEqual([])
  }
  expect([triage.counts().all, tasks.counts().open, await tolvane.composeDrafts()]).toEqual([0, 1, []])
})
