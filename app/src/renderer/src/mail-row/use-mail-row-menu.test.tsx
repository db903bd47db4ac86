import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentFailureIncidentView, DrafterOutcome, TaskerOutcome } from '#shared/views/agent-runs.ts'
import type { ThreadMessageView } from '#shared/views/mail.ts'
import { menuable } from '../components/context-menu/menu-anchor.ts'
import { useMailRowMenu } from './use-mail-row-menu.tsx'

const THREADS = ['1', '2', '3', '4', '5']
const onOpen = vi.fn()
const onChanged = vi.fn()

let bridge: FakeBridge
let rows: readonly string[]
let setRows: (rows: readonly string[]) => void

function View({ ticked }: { readonly ticked: readonly string[] }) {
  const [selection, setSelection] = useState(new Set(ticked))
  const [shown, setShown] = useState(THREADS)
  const menu = useMailRowMenu({
    agents: undefined,
    selection,
    clearSelection: (ids) => setSelection(new Set(ids)),
    onChanged,
    newestShown: (id) => `2026-03-0${id}`,
  })
  rows = [...selection]
  setRows = (next) => setShown([...next])
  return (
    <>
      {shown.map((threadId) => {
        const target = { threadId, subject: `Mail ${threadId}`, markedUnread: false, hidden: false }
        return <article key={threadId} aria-label={threadId} {...menuable((at) => menu.openFor(target, at, onOpen))} />
      })}
      {menu.overlays}
    </>
  )
}

const pass = { failed: 0, attempted: 1, failures: [], costCents: null, durationMs: 1000, limitReached: false }
const drafted: DrafterOutcome = { ...pass, scanned: 1, drafted: 1, skipped: 0 }
const noTask: TaskerOutcome = { ...pass, scanned: 1, created: 0, declined: 1 }
const spent = {
  failures: [
    {
      category: 'quota' as const,
      targetIds: [],
      attempted: 1,
      providerWide: true,
      transient: false,
      message: 'Provider usage is exhausted.',
    },
  ],
  limitReached: true,
}
const incident: AgentFailureIncidentView = {
  id: 'i1',
  agent: 'drafter',
  trigger: 'you',
  mode: 'explicit',
  forceDraft: true,
  provider: 'codex-cli',
  category: 'provider_exit',
  targetIds: ['2', '9'],
  attempted: 2,
  untouched: 0,
  occurrences: 1,
  firstAt: '',
  lastAt: '',
  resolvedAt: null,
}

beforeEach(() => {
  vi.clearAllMocks()
  bridge = new FakeBridge({
    agentActivity: () => [],
    agentFailureHistory: () => [],
    undoAction: () => {},
    completeThread: (id) => `done ${id}`,
    setThreadHidden: (id) => `hid ${id}`,
    markThreadUnread: (id) => `unread ${id}`,
    createTask: () => 'task',
    draftReply: () => drafted,
    extractTasks: () => noTask,
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})

const settled = () => act(async () => {})
const show = async (...ticked: string[]) => {
  render(<View ticked={ticked} />)
  await settled()
}
const menuOf = (threadId: string) => fireEvent.contextMenu(screen.getByLabelText(threadId))
const item = (label: string) => screen.getByRole('menuitem', { name: (name) => name.startsWith(label) }) // a key may follow
const choose = async (threadId: string, label: string) => {
  menuOf(threadId)
  await act(async () => fireEvent.click(item(label)))
}
const press = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })))
const strip = () => screen.queryByRole('group')?.querySelector('[role=status], [role=alert]')?.textContent
const notice = () => screen.queryByRole('region')

test('a menu in a selection acts on all of it, as far as it comes', async () => {
  await show('1', '2', '3', '4')
  bridge.answers.setThreadHidden = (id) => {
    if (id === '3') throw new Error('The store is busy.')
    return `hid ${id}`
  }
  await choose('2', 'Hide 4 threads')
  expect(strip()).toBe('The store is busy. 2 of 4 completed; successful changes can be undone.')
  expect(rows).toEqual(['3', '4'])
  await press('Undo')
  expect(bridge.calls('undoAction')).toEqual([['hid 2'], ['hid 1']])
})

test('a menu outside the selection leaves it alone', async () => {
  await show('1', '2')
  await choose('5', 'Mark done')
  expect(bridge.calls('completeThread')).toEqual([['5', '2026-03-05']]) // what came later is not closed unseen
  expect(strip()).toBe('Marked 1 thread done')
  expect(rows).toEqual(['1', '2'])
})

test('a thread that somebody has written on since is left open, and that is said', async () => {
  await show('1', '2')
  bridge.answers.completeThread = (id) => (id === '1' ? null : `done ${id}`)
  bridge.answers.threadMessages = () => [{ isFromMe: false, receivedAt: '2026-03-01T09:00' } as ThreadMessageView]
  await choose('1', 'Mark 2 threads done')
  const left = 'Left 1 thread open — new mail has come in, and shows here once it is judged'
  expect(strip()).toBe(`Marked 1 thread done · ${left}`)
  await choose('1', 'Mark done')
  expect(strip()).toBe(left)
})

test('the only ticked thread loses its tick with its row', async () => {
  await show('1')
  await choose('1', 'Mark unread')
  expect(rows).toEqual(['1'])
  await choose('1', 'Mark done')
  expect(rows).toEqual([])
})

test('a change that leaves the row in place is told and undone beside it', async () => {
  await show()
  await choose('2', 'Mark unread')
  expect(notice()?.textContent).toContain('Marked 1 thread unread here — your mailbox is unchanged')
  expect(screen.getByLabelText('2').getAttribute('data-mail-overlay-anchor')).toBe('1')
  bridge.answers.undoAction = () => {
    throw new Error('It has changed since.')
  }
  await press('Undo')
  expect(notice()?.textContent).toContain('Could not reverse this action: It has changed since.')

  bridge.answers.undoAction = () => {}
  await choose('3', 'Mark unread')
  await press('Undo')
  expect(notice()?.textContent).toContain('Reversed')
  expect(screen.queryByRole('button', { name: 'Undo' })).toBeNull()
  act(() => setRows(['1']))
  expect(notice()).toBeNull()
})

test('a new task stays in its form until it is stored', async () => {
  await show()
  await choose('2', 'New task…')
  const title = screen.getByLabelText('What has to happen')
  expect(document.activeElement).toBe(title)
  fireEvent.change(title, { target: { value: ' Call Ana ' } })
  act(() => setRows(['1', '3'])) // the row has gone, and what is typed must not go with it

  bridge.answers.createTask = () => null
  await press('Add task')
  expect(screen.getByRole('alert').textContent).toBe('The task was not added: its conversation is no longer here.')
  act(() => setRows(THREADS))

  const held = bridge.hold('createTask')
  await press('Add task')
  await press('Add task')
  expect(held).toHaveLength(1)
  expect(held[0]?.args).toMatchObject([{ threadId: '2', title: 'Call Ana' }])
  await act(async () => held[0]?.answer('task'))
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a task that is being written stays when another is begun, and when that has been added', async () => {
  await show()
  await choose('2', 'New task…')
  fireEvent.change(screen.getByLabelText('What has to happen'), { target: { value: 'Call Oslo' } })
  await choose('3', 'New task…')
  const other = within(screen.getByRole('dialog', { name: 'New task from Mail 3' }))
  fireEvent.change(other.getByLabelText('What has to happen'), { target: { value: 'Call Lyon' } })
  await act(async () => fireEvent.submit(other.getByLabelText('What has to happen')))
  expect(bridge.calls('createTask')).toHaveLength(1)
  expect(screen.getByRole('dialog', { name: 'New task from Mail 2' })).toBeTruthy()
  expect(screen.getByLabelText<HTMLInputElement>('What has to happen').value).toBe('Call Oslo')
})

test('a task that was begun is there again after another view, until it is cancelled', async () => {
  const title = () => screen.getByLabelText<HTMLInputElement>('What has to happen')
  await show()
  await choose('2', 'New task…')
  fireEvent.change(title(), { target: { value: 'Call Oslo' } })
  cleanup()
  await show()
  await choose('3', 'New task…')
  expect(title().value).toBe('')
  await press('Cancel')
  await choose('2', 'New task…')
  expect(title().value).toBe('Call Oslo')
  await press('Cancel')
  await choose('2', 'New task…')
  expect(title().value).toBe('')
})

test('an added task can be removed from its notice', async () => {
  await show()
  await choose('2', 'New task…')
  fireEvent.change(screen.getByLabelText('What has to happen'), { target: { value: 'Call Ana' } })
  await press('Add task')
  expect(notice()?.textContent).toContain('Added “Call Ana”')
  await press('Remove task')
  expect(bridge.calls('undoAction')).toEqual([['task']])
  expect(notice()?.textContent).toContain('Task removed')
})

test('a reply is written beside its row, and then reviewed', async () => {
  await show()
  const held = bridge.hold('draftReply')
  await choose('2', 'Draft a reply')
  expect(notice()?.textContent).toContain('Starting the Drafter')
  fireEvent.keyDown(notice() as HTMLElement, { key: 'Escape' })
  expect(notice()).not.toBeNull() // as long as it works
  menuOf('3')
  expect(item('Mark done').getAttribute('aria-disabled')).toBe('true')
  await act(async () => held[0]?.answer(drafted))
  expect(notice()?.textContent).toContain('Draft ready · 1.0s · nothing sent')
  await press('Review draft')
  expect(notice()).toBeNull()
  expect(onOpen).toHaveBeenCalledTimes(1)
})

test.each([
  ['nothing was found', () => noTask, 'neutral', 'No commitments found · 1.0s'],
  [
    'all were known',
    () => ({ ...noTask, standing: ['Send the list', 'Call Ben', 'Book a room', 'Pay'] }),
    'neutral',
    'No new commitments found · 1.0s · already in Tasks: “Send the list”, “Call Ben”, “Book a room” and 1 more',
  ],
  ['three were found', () => ({ ...noTask, created: 3 }), 'success', 'Found 3 commitments · 1.0s · added to Tasks'],
  ['the quota is spent', () => ({ ...noTask, ...spent }), 'error', 'Provider usage is exhausted.'],
  ['the agent is off', () => ({ ...noTask, error: 'The Tasker is turned off.' }), 'error', 'The Tasker is turned off.'],
  ['the call fails', () => Promise.reject(new Error('No store.')), 'error', 'Could not find commitments: No store.'],
])('what a search for commitments says when %s', async (_case, extractTasks, state, sentence) => {
  await show()
  bridge.answers.extractTasks = extractTasks
  await choose('2', 'Find commitments')
  const status = notice()?.querySelector('[data-state]')
  expect(status?.getAttribute('data-state')).toBe(state)
  expect(status?.textContent).toContain(sentence)
})

test('what a spent quota leaves undone stays ticked', async () => {
  await show('1', '2', '3')
  bridge.answers.draftReply = (id) => (id === '1' ? drafted : { ...drafted, ...spent, drafted: 0 })
  await choose('1', 'Draft replies 3 threads')
  expect(bridge.calls('draftReply')).toEqual([['1'], ['2']])
  expect(rows).toEqual(['2', '3'])
})

test('what failed is retried from the menu of any thread that it names', async () => {
  bridge.answers.agentFailureHistory = () => [{ ...incident, id: 'old', resolvedAt: '2026-03-01' }, incident]
  bridge.answers.retryFailedItems = () => {
    bridge.answers.agentFailureHistory = () => []
    return { completed: 3, failed: 1, untouched: 0, note: 'Ask Vesk again.' }
  }
  await show()
  menuOf('3')
  expect(screen.queryByRole('menuitem', { name: /Retry/ })).toBeNull()
  await choose('2', 'Retry failed items (2)')
  expect(bridge.calls('retryFailedItems')).toEqual([['i1']])
  expect(strip()).toBe('Retried 4 pending items: 3 finished, 1 failed. Ask Vesk again.')
  menuOf('2')
  expect(screen.queryByRole('menuitem', { name: /Retry/ })).toBeNull()
})
