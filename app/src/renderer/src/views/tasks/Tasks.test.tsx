import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { localDay } from '@tolvane/core/days.ts'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChaserOutcome, TaskerOutcome } from '#shared/views/agent-runs.ts'
import type { TaskRowView } from '#shared/views/tasks.ts'
import { quietSystem } from '../../testing/quiet-system.ts'
import { Tasks } from './Tasks.tsx'

let bridge: FakeBridge
let tasks: TaskRowView[]

function task(title: string, more: Partial<TaskRowView> = {}): TaskRowView {
  return {
    id: title,
    title,
    threadId: null,
    threadSubject: null,
    sourceMessageId: null,
    sourcePreview: null,
    sourceReceivedAt: null,
    from: null,
    owner: null,
    dueAt: null,
    status: 'open',
    createdAt: '2026-08-01T07:00:00.000Z',
    completedAt: null,
    actionId: null,
    safety: false,
    details: null,
    ...more,
  }
}

/** As the store groups them. */
const inGroup = {
  mine: ({ completedAt, owner }: TaskRowView) => completedAt === null && owner === null,
  delegated: ({ completedAt, owner }: TaskRowView) => completedAt === null && owner !== null,
  overdue: ({ completedAt, dueAt }: TaskRowView) =>
    completedAt === null && dueAt !== null && dueAt.slice(0, 10) < localDay(new Date()),
  done: ({ completedAt }: TaskRowView) => completedAt !== null,
}
const change = (id: string, more: Partial<TaskRowView>) => {
  tasks = tasks.map((each) => (each.id === id ? { ...each, ...more } : each))
  return `changed ${id}`
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 7, 19, 12) })
  tasks = []
  bridge = new FakeBridge({
    ...quietSystem(),
    tasks: (group = 'mine', limit) => tasks.filter(inGroup[group]).slice(0, limit),
    taskCounts() {
      const count = (group: keyof typeof inGroup) => tasks.filter(inGroup[group]).length
      const [mine, delegated] = [count('mine'), count('delegated')]
      return { mine, delegated, overdue: count('overdue'), done: count('done'), open: mine + delegated }
    },
    completeTask: (id) => change(id, { completedAt: '2026-08-19T12:00:00.000Z' }),
    setTaskOwner: (id, owner) => change(id, { owner: owner ?? null }),
    undoAction: () => {},
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
async function show() {
  const ignore = () => {}
  const events = { onTaskReturned: ignore, onRefresh: ignore, onAskVesk: ignore }
  render(<Tasks status={undefined} agents={[]} returnToTask={undefined} {...events} />)
  await settle()
}
const press = async (name: string | RegExp, within_ = screen as Pick<typeof screen, 'getByRole'>) => {
  fireEvent.click(within_.getByRole('button', { name }))
  await settle()
}
const rows = () => screen.queryAllByRole('listitem')
const row = (title: string) => within(screen.getByText(title).closest<HTMLElement>('.task-row') ?? document.body)
const alerts = () => screen.queryAllByRole('alert').map(({ firstChild }) => firstChild?.textContent)

test('who asks for a tab gets it, also a second time after having left it', async () => {
  tasks = [task('Mine'), task('Late', { owner: 'Ben', dueAt: '2026-08-01' })]
  const ignore = () => {}
  const events = { onTaskReturned: ignore, onRefresh: ignore, onAskVesk: ignore }
  const asked = (navigation: number, focus?: 'overdue') => (
    <Tasks status={undefined} agents={[]} returnToTask={undefined} {...events} {...{ navigation, focus }} />
  )
  const { rerender } = render(asked(1, 'overdue'))
  await settle()
  expect(row('Late')).toBeTruthy()
  await press(/^Mine/)
  expect(screen.queryByText('Late')).toBeNull()
  rerender(asked(2, 'overdue'))
  await settle()
  expect(screen.getByText('Late')).toBeTruthy()
  rerender(asked(3))
  await settle()
  expect(screen.getByText('Late')).toBeTruthy()
})

test('a long tab is read in ever longer pages, and begins anew when it is chosen again', async () => {
  tasks = Array.from({ length: 1200 }, (_, place) => task(`Task ${place}`))
  await show()
  const seen: number[] = []
  for (let more = screen.queryByText('Load more tasks'); more; more = screen.queryByText('Load more tasks')) {
    seen.push(rows().length)
    fireEvent.click(more)
    await settle()
  }
  expect([...seen, rows().length]).toEqual([200, 400, 800, 1000])
  screen.getByText('Showing the first 1,000 tasks in this group. Use the tabs to narrow the list.')
  await press(/^Mine/)
  expect(rows()).toHaveLength(200)
  screen.getByText('1,000 more in Mine')
})

test('no late answer takes the place of the tab that was chosen since', async () => {
  tasks = [task('Call'), task('Report', { owner: 'Ana' })]
  await show()
  const held = bridge.hold('tasks')
  fireEvent.click(screen.getByRole('button', { name: /^Done \d/ }))
  fireEvent.click(screen.getByRole('button', { name: /^Delegated/ }))
  for (let answered = 0; answered < 4; answered++) {
    held[answered].answer(tasks.filter(inGroup[held[answered].args[0] ?? 'mine']))
    await settle()
  }
  expect(rows().map(({ textContent }) => textContent)).toEqual([expect.stringContaining('Report')])
})

test('at midnight what is due becomes overdue, without a press', async () => {
  tasks = [task('Call', { dueAt: '2026-08-19' })]
  await show()
  row('Call').getByText('today')
  screen.getByText('1 due today or overdue')
  await settle(12 * 3_600_000 + 60_000)
  row('Call').getByText('overdue 1d')
  screen.getByRole('button', { name: 'Overdue 1' })
})

test('a task changes hands in its row, and a name that was refused stays there', async () => {
  tasks = [task('Call'), task('Report', { owner: 'Ana' })]
  await show()
  const hand = async (name: string, key = 'Enter') => {
    await press(/^Owner: /, row('Call'))
    fireEvent.change(row('Call').getByRole('textbox'), { target: { value: name } })
    fireEvent.keyDown(row('Call').getByRole('textbox'), { key })
    await settle()
  }
  await hand('Ben', 'Escape')
  await hand(' ')
  expect(bridge.calls('setTaskOwner')).toEqual([])
  const { setTaskOwner } = bridge.answers
  bridge.answers.setTaskOwner = () => {
    throw new Error('The disk is full.')
  }
  await hand(' Ben ')
  expect(alerts()).toEqual(['The disk is full.'])
  expect(row('Call').getByRole<HTMLInputElement>('textbox').value).toBe(' Ben ')
  const writes = bridge.hold('setTaskOwner')
  fireEvent.keyDown(row('Call').getByRole('textbox'), { key: 'Enter' })
  await settle()
  await press(/^Owner: /, row('Call'))
  fireEvent.change(row('Call').getByRole('textbox'), { target: { value: 'Ben' } })
  writes[0].fail('The disk is full.')
  await settle()
  expect(row('Call').getByRole<HTMLInputElement>('textbox').value).toBe('Ben') // what was typed since stays
  bridge.answers.setTaskOwner = setTaskOwner
  fireEvent.keyDown(row('Call').getByRole('textbox'), { key: 'Enter' })
  await settle()
  screen.getByText('Handed “Call” to Ben.')
  await press(/^Delegated/)
  expect(rows()).toHaveLength(2)
})

test('while one task is being written, the next one can be done, and the last is what Undo takes back', async () => {
  tasks = [task('Call'), task('Report')]
  await show()
  const held = bridge.hold('completeTask')
  for (const title of ['Call', 'Call', 'Report']) fireEvent.click(row(title).getByRole('button', { name: /Done|…/ }))
  expect(held.map(({ args }) => args[0])).toEqual(['Call', 'Report'])
  held[0].answer('a1')
  await settle()
  held[1].answer('a2')
  await settle()
  screen.getByText('Completed “Report”.')
  await press('Undo')
  expect(bridge.calls('undoAction')).toEqual([['a2']])
})

const pass = { failed: 0, costCents: null, durationMs: 3200, limitReached: false }

test.each<[string, Partial<TaskerOutcome>, Partial<ChaserOutcome>, string, string]>([
  [
    'did little',
    { scanned: 24, created: 0, declined: 3 },
    { scanned: 1, nudged: 1 },
    'Read 24 threads, created 0 tasks, discarded 3 below the confidence floor · 3.2s',
    'Read 1 overdue task, queued 1 nudge · 3.2s · nothing sent',
  ],
  [
    'was stopped',
    { scanned: 1, created: 1, failed: 2, costCents: 1.239, limitReached: true },
    { scanned: 2, nudged: 0, skipped: 2, limitReached: true },
    'Read 1 thread, created 1 task, 2 failed · 1.24¢ · 3.2s · stopped early: the subscription has no usage left right now, the rest resumes later',
    'Read 2 overdue tasks, queued 0 nudges, left 2 alone · 3.2s · nothing sent · stopped early: the subscription has no usage left right now',
  ],
])('what is said of an agent that %s', async (_case, tasker, chaser, read, chased) => {
  tasks = [task('Call', { owner: 'Ana', dueAt: '2026-08-01' })]
  bridge.answers.runTasker = () => ({ ...pass, scanned: 0, created: 0, declined: 0, ...tasker })
  bridge.answers.runChaser = () => ({ ...pass, scanned: 0, nudged: 0, skipped: 0, ...chaser })
  await show()
  await press('Read mail for tasks')
  screen.getByText(read)
  await press('Chase overdue')
  screen.getByText(chased)
})

test('why an agent did not run stays in sight when the list has been read again', async () => {
  const error = 'The Tasker is already running. It will pick this up.'
  bridge.answers.runTasker = () => ({ ...pass, scanned: 0, created: 0, declined: 0, error })
  await show()
  fireEvent.click(screen.getAllByRole('button', { name: 'Read mail for tasks' })[1]) // of the empty list
  await settle()
  expect(alerts()).toEqual([error])
  expect(bridge.calls('taskCounts').length).toBeGreaterThan(1)
})

test('a task that is done is no longer overdue', async () => {
  tasks = [task('Call', { dueAt: '2026-08-10' })]
  await show()
  row('Call').getByText('overdue 9d')
  await press('Done', row('Call'))
  await press(/^Done \d/)
  row('Call').getByText('Aug 10')
})

test('whoever has read the mail of an open task is back at the task', async () => {
  const mail = { threadId: 't1', threadSubject: 'Racks', from: 'Ana' }
  tasks = [task('Call', mail)]
  bridge.answers.taskDetail = (id) => ({ ...task(id, mail), notes: [] })
  bridge.answers.threadMessages = () => []
  await show()
  const closeTop = async (title: string) => {
    fireEvent.keyDown(screen.getByRole('dialog', { name: title }), { key: 'Escape' })
    await settle() // what was typed is stored first
    await settle(500)
  }
  fireEvent.click(row('Call').getByRole('button', { name: 'Call' }))
  await settle()
  await press('Open email thread')
  await closeTop('Racks')
  await closeTop('Call')
  expect(screen.queryByRole('dialog')).toBeNull()

  await press('Read the source message for Call')
  await closeTop('Racks')
  expect(screen.queryByRole('dialog')).toBeNull()
})
