/*
 * Runs the whole workspace against a fake bridge and checks what gets written, in which order, and
 * what stays in the fields. The bridge's answers read and change one `task` variable, and each
 * change is logged in `written`. The tests type, press and close through the small helpers, let
 * pending work finish with `settled`, then compare the log with the screen. Setting `task` to null
 * plays a task that was deleted.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TaskDetailView } from '#shared/views/tasks.ts'
import { TaskWorkspace, type TaskWorkspaceProps } from './TaskWorkspace.tsx'

/**
 * Its due text is no calendar day and its preview holds an HTML entity, so both kinds of stored
 * text pass through the workspace.
 */
const TASK: TaskDetailView = {
  id: '1',
  title: 'Call Ana',
  threadId: 't1',
  threadSubject: 'Racks',
  sourceMessageId: 'm1',
  sourcePreview: 'R&amp;D asks',
  sourceReceivedAt: '2026-08-18T07:00:00.000Z',
  from: 'Ana',
  owner: null,
  dueAt: 'by Friday at noon', // as models write it
  status: 'open',
  createdAt: '2026-08-18T07:00:00.000Z',
  completedAt: null,
  actionId: null,
  safety: false,
  details: 'Before Friday',
  notes: [],
}

let bridge: FakeBridge
let task: TaskDetailView | null
let written: string[]
/**
 * Counts up across the tests and is never reset, so each starts with an id that none has used
 * before.
 */
let taskId = 0

beforeEach(() => {
  written = []
  task = { ...TASK, id: String(++taskId) } // what waits for a task would come into the next test
  // Merges the change into the stored task and returns an action id numbered by the log: the first
  // write gives “a1”, the second “a2”. Without a task it writes nothing and returns null.
  const change = (change: Partial<TaskDetailView>) => {
    if (!task) return null
    task = { ...task, ...change }
    written.push(JSON.stringify(change))
    return `a${written.length}`
  }
  bridge = new FakeBridge({
    taskDetail: () => task,
    setTaskOwner: (_, owner) => change({ owner: owner ?? null }),
    setTaskDue: (_, dueAt) => change({ dueAt: dueAt ?? null }),
    setTaskDetails: (_, details) => change({ details: details ?? null }),
    // Completing a finished task, or reopening an open one, gives null and logs nothing, so a
    // doubled write can't pass as a change.
    completeTask: () => (task?.completedAt ? null : change({ completedAt: '2026-08-19T07:00:00.000Z' })),
    reopenTask: () => (task?.completedAt ? change({ completedAt: null }) : null),
    addTaskNote: (_, body) => change({ notes: [...(task?.notes ?? []), { id: body, body, createdAt: '' }] }),
    chatHistory: () => [],
  })
  // The components call `window.tolvane`, so the fake has to be in place before anything is
  // rendered.
  vi.stubGlobal('tolvane', bridge.tolvane)
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/**
 * An empty async act lets resolved promises and the renders they cause finish before the next
 * check.
 */
const settled = () => act(async () => {})
const handlers = { onClose: vi.fn(), onChanged: vi.fn(), onOpenThread: vi.fn(), onAskVesk: vi.fn() }
async function open(more: Partial<TaskWorkspaceProps> = {}) {
  // The handlers are shared by all tests. Clearing them here makes their calls count from this
  // opening on.
  vi.clearAllMocks()
  const { unmount } = render(<TaskWorkspace taskId={String(taskId)} canAskVesk={false} {...handlers} {...more} />)
  await settled()
  return unmount
}
const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name })
const type = (name: string, value: string) => fireEvent.change(field(name), { target: { value } })
const button = (name: string | RegExp) => screen.getByRole('button', { name })
const press = (name: string | RegExp) => fireEvent.click(button(name))
/**
 * Gives an empty list when there is no alert, where a `getBy` query would throw.
 */
const alerts = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent)
/** A dialog ends its exit by a timer here. */
const close = async () => {
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  await settled()
  await act(() => new Promise((resolve) => setTimeout(resolve, 200)))
  // Looks at all calls since the last `open`, so a refused close gives false and a later one that
  // succeeds gives true.
  return handlers.onClose.mock.calls.length > 0
}

test('a save writes what differs, and leaves what is typed meanwhile', async () => {
  await open()
  type('Owner', ' Ana ')
  type('Details', ' ')
  // From here on the reads wait for an answer by hand, which leaves time to type while the save is
  // under way.
  const reads = bridge.hold('taskDetail')
  fireEvent.blur(field('Owner'))
  await settled()
  type('Owner', 'Ana K')
  reads[0].answer(task)
  await settled()
  // “ Ana ” is stored trimmed and blank details as null. “Ana K”, typed after the save began, is
  // not part of it.
  expect(written).toEqual(['{"owner":"Ana"}', '{"details":null}'])
  reads[1].answer(task)
  await settled()
  expect(field('Owner').value).toBe('Ana K')
  expect(field('Details').value).toBe('')
  screen.getByText('Unsaved changes')
})

test('a press acts once, and does what the button said', async () => {
  await open()
  type('Details', 'Before Thursday')
  press('Mark done')
  press('Mark done')
  await settled()
  // The typed details go first, then the completion, and the second press adds nothing.
  expect(written).toEqual(['{"details":"Before Thursday"}', '{"completedAt":"2026-08-19T07:00:00.000Z"}'])
  screen.getByText('Completed “Call Ana”.')
  expect(field('Details').disabled).toBe(true)
  fireEvent.click(button('Reopen task'), { detail: 2 }) // the second click of a double click, come late
  await settled()
  // Still two writes: the late click did not reopen the task.
  expect(written).toHaveLength(2)

  const notes = bridge.hold('addTaskNote')
  type('New progress note', 'She agrees.')
  press('Add note')
  press('Add note')
  await settled()
  type('New progress note', 'She agrees. But')
  notes[0].answer('a3')
  await settled()
  // Two presses made one call, and the longer text typed meanwhile was not cleared with the note
  // that was sent.
  expect(notes).toHaveLength(1)
  expect(field('New progress note').value).toBe('She agrees. But')
})

test('nothing goes on over words that could not be saved', async () => {
  await open()
  type('Details', 'Before Thursday')
  bridge.answers.setTaskDetails = () => {
    throw new Error('The disk is full.')
  }
  // Each of these has to save first, so each fails with the same single alert and goes no further.
  for (const name of ['Mark done', 'Open email thread', 'Save']) {
    press(name)
    await settled()
    expect(alerts()).toEqual(['The disk is full.'])
  }
  expect(await close()).toBe(false)
  expect(written).toEqual([])
  expect(handlers.onOpenThread).not.toHaveBeenCalled()
  // This is the stored text again. Nothing differs any more, so closing needs no write.
  type('Details', 'Before Friday')
  expect(await close()).toBe(true)
})

test('what can’t be written as the workspace goes is there when it comes again', async () => {
  const leave = await open()
  type('Details', 'Before Thursday')
  bridge.answers.setTaskDetails = () => {
    throw new Error('The disk is full.')
  }
  // Unmounts without the question that a close would ask, so the failing write has nobody left to
  // tell.
  leave()
  await settled()
  await open()
  expect(field('Details').value).toBe('Before Thursday')
  screen.getByText('Unsaved changes')
})

test('the workspace of a task that was deleted can be closed, once its words were seen to be lost', async () => {
  await open()
  task = null
  // Nothing was typed, so there is nothing to lose and the first close succeeds.
  expect(await close()).toBe(true)

  task = { ...TASK, id: String(taskId) }
  cleanup()
  await open()
  type('Details', 'Before Thursday')
  task = null
  // The first close is refused so that the alert can be seen. The second, with the same words
  // still unsaved, goes through.
  expect(await close()).toBe(false)
  expect(alerts()).toEqual(['This task no longer exists.'])
  expect(await close()).toBe(true)
})

test('the assistant gets the task as it is stored now', async () => {
  await open({ canAskVesk: true })
  type('Details', 'Before Thursday')
  press('Ask Vesk for help')
  await settled()
  // The details are the ones just typed, so they were saved before the request was made. No owner
  // becomes “You”, and the due text is cut to its first ten characters: “by Friday at noon” gives
  // “by Friday ”.
  expect(handlers.onAskVesk).toHaveBeenCalledWith({
    key: expect.stringMatching(`^${taskId}-\\d+$`),
    taskId: String(taskId),
    threadId: 't1',
    subject: 'Task · Call Ana',
    initialQuestion: expect.stringMatching(/^What is the next concrete action/),
    context: {
      title: 'Call Ana',
      source: 'Email · Racks',
      status: 'open',
      owner: 'You',
      due: 'by Friday ',
      details: 'Before Thursday',
      noteCount: 0,
    },
  })
})
