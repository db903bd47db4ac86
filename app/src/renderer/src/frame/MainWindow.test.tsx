import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { composeDraft } from '@tolvane/testkit/page/compose-draft.ts'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { WHATS_NEW_SEEN_KEY } from '#shared/whats-new.ts'
import { App } from '../App.tsx'
import type { SidebarProps } from '../sidebar/Sidebar.tsx'
import { CONNECTED, quietSystem } from '../testing/quiet-system.ts'
import type { InboxProps } from '../views/mail/Inbox.tsx'
import type { TasksProps } from '../views/tasks/Tasks.tsx'
import { registerActiveThread } from '../window/commands/active-thread.ts'
import { sendWindowEvent } from '../window/window-events.ts'
import type { ChatLauncherProps } from './chat/ChatLauncher.tsx'
import type { CommandPaletteProps } from './palette/CommandPalette.tsx'

interface Given {
  sidebar: SidebarProps
  inbox: InboxProps
  tasks: TasksProps
  palette: CommandPaletteProps
  chat: ChatLauncherProps
}

/** What the frame last gave to each of these. They draw a heading at most: here only the frame is looked at. */
const { given, drawn } = vi.hoisted(() => {
  const given = {} as Given
  const drawn = (name: keyof Given, heading?: string) => (props: object) => {
    Object.assign(given, { [name]: props })
    return heading && <h1>{heading}</h1>
  }
  return { given, drawn }
})

vi.mock('../sidebar/Sidebar.tsx', () => ({
  Sidebar(props: SidebarProps) {
    given.sidebar = props
    return props.unsentMail
  },
}))
vi.mock('../views/mail/Inbox.tsx', () => ({ Inbox: drawn('inbox', 'Inbox') }))
vi.mock('../views/tasks/Tasks.tsx', () => ({ Tasks: drawn('tasks', 'Tasks') }))
vi.mock('../views/memory/Memory.tsx', () => ({
  Memory() {
    throw new Error('A memory without a date')
  },
}))
vi.mock('./chat/ChatLauncher.tsx', () => ({ ChatLauncher: drawn('chat') }))
vi.mock('./palette/CommandPalette.tsx', () => ({ CommandPalette: drawn('palette') }))

let fake: FakeBridge

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-03-29T10:00:00.000Z') })
  fake = new FakeBridge(quietSystem())
  vi.stubGlobal('tolvane', fake.tolvane)
  localStorage.clear()
  localStorage.setItem(WHATS_NEW_SEEN_KEY, '0.2.9')
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

async function open(address = '/#triage'): Promise<void> {
  window.history.replaceState(null, '', address)
  render(<App />)
  await pass(0)
}

test('a link to a view shows it, and a view that can’t be drawn leaves the rest working', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  await open('/#log')
  expect(screen.getByRole('heading', { name: 'Activity log' })).toBeTruthy()
  act(() => given.sidebar.onNavigate('memory'))
  expect(screen.getByRole('alert').textContent).toContain('A memory without a date')
  fireEvent.click(screen.getByRole('button', { name: 'v0.2.9' }))
  expect(screen.getByRole('heading', { name: 'Connections' })).toBeTruthy()
  errors.mockRestore()
})

test('what can’t be read is told, leaves everything else, and can be tried again', async () => {
  fake.answers.updateStatus = () => {
    throw new Error('No feed.')
  }
  fake.answers.appInfo = () => {
    throw new Error('Unreadable.')
  }
  fake.answers.taskCounts = () => ({ mine: 2, delegated: 1, overdue: 0, done: 9, open: 3 })
  await open()
  const alert = screen.getByRole('alert')
  expect(alert.textContent).toContain(
    'App details: Unreadable. Some information could not be refreshed (update status: No feed.). Data that did refresh is shown.',
  )
  expect(given.sidebar.counts.tasks).toBe(3)
  Object.assign(fake.answers, quietSystem())
  fake.answers.taskCounts = () => {
    throw new Error('Busy.')
  }
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }))
  await pass(0)
  expect(screen.getByRole('alert').textContent).toMatch(/^Some .*\(task counts: Busy\.\)/)
  expect(given.sidebar.counts.tasks).toBe(3)
  Object.assign(fake.answers, quietSystem())
  await pass(60_000)
  expect(screen.queryByRole('alert')).toBeNull()
})

test('the sidebar gets a number for every destination', async () => {
  fake.answers.triageCounts = () => ({
    all: 20,
    needs_decision: 3,
    needs_reply: 4,
    waiting: 5,
    fyi: 6,
    untracked: 1,
    held: 1,
  })
  const acme = { name: 'Acme', threads: 7 }
  fake.answers.routeCounts = () => ({ branches: [acme], vendors: [{ ...acme, threads: 8 }] })
  await open()
  expect(given.sidebar.counts).toMatchObject({
    triage: 8,
    'triage:needs_decision': 3,
    'triage:waiting': 5,
    'mail:branch:Acme': 7,
    'mail:vendor:Acme': 8,
    drafts: 0,
  })
})

test('other components ask for a refresh, and for the failures of agents', async () => {
  await open()
  const refreshes = () => fake.calls('connectionStatus').length
  sendWindowEvent('tolvane:refresh')
  sendWindowEvent('tolvane:refresh')
  expect(refreshes()).toBe(2)
  await pass(5000)
  expect(refreshes()).toBe(3)
  fake.answers.agentFailureHistory = () => [{ resolvedAt: null } as never, { resolvedAt: '2026-03-29' } as never]
  act(() => sendWindowEvent('tolvane:agent-failure-change'))
  await pass(0)
  expect(screen.getByText('1 agent failure')).toBeTruthy()
})

test('while mail comes in, the window keeps up with it', async () => {
  const { storeStatus } = fake.answers
  fake.answers.connectionStatus = () => ({ ...CONNECTED, sync: { ...CONNECTED.sync, running: true } })
  await open()
  expect(screen.getByText('syncing', { selector: 'button *' })).toBeTruthy()
  fake.answers.connectionStatus = () => CONNECTED
  fake.answers.storeStatus = () => ({ ...storeStatus?.(), mailCounts: { all: 478 } }) as never
  await pass(5000)
  expect(screen.queryByText('syncing', { selector: 'button *' })).toBeNull()
  expect(given.sidebar.counts.mail).toBe(478)
  await pass(50_000)
  expect(fake.calls('connectionStatus')).toHaveLength(2)
})

test('a search from the palette reaches the mail view once', async () => {
  await open()
  fireEvent.keyDown(document.body, { key: 'k', ctrlKey: true })
  fireEvent.keyDown(document.body, { key: 'k', ctrlKey: true, repeat: true })
  expect(given.palette.open).toBe(true)
  act(() => given.palette.onSearchMail('invoice'))
  expect(given.inbox).toMatchObject({ routeFocus: '', searchRequest: { query: 'invoice' } })
  act(() => given.inbox.onSearchTaken?.())
  act(() => given.inbox.onSearchFocusHandled?.())
  act(() => given.sidebar.onNavigate('board'))
  act(() => given.sidebar.onNavigate('mail'))
  expect(given.inbox).toMatchObject({ searchRequest: undefined, searchFocusRequest: undefined })
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(given.palette.open).toBe(false)
})

test('drafts can do what mail can', async () => {
  await open('/#drafts')
  expect(given.inbox.initialDrafts).toBe(true)
  act(() => given.inbox.onRouteChange?.('branch:Lyon'))
  act(() => given.inbox.onAskVesk?.('t1', 'Offer'))
  expect(given.chat.chat).toMatchObject({ isOpen: true, docked: { threadId: 't1', subject: 'Offer' } })
})

test('mail that didn’t get out is told wherever the user has gone, until they look at the drafts', async () => {
  const become = (change: Partial<ComposeDraftView>) => {
    fake.answers.composeDrafts = () => [composeDraft({ id: 'd1', ...change })]
  }
  become({ lastError: 'Mailbox full.' }) // long known
  await open('/#tasks')
  become({ state: 'queued' })
  act(() => sendWindowEvent('tolvane:refresh'))
  await pass(2000)
  expect(screen.queryByRole('alert')).toBeNull()
  become({ lastError: 'There is no connection.' })
  await pass(2000)
  expect(screen.getByRole('alert').textContent).toContain('“Re: Racks”: Not sent — There is no connection.')
  fireEvent.click(screen.getByRole('button', { name: 'Open Drafts' }))
  await pass(2000)
  expect(screen.getByRole('heading', { name: 'Inbox' })).toBeTruthy()
  expect(screen.queryByRole('alert')).toBeNull()
})

test('mail that came back when the window closed is told by the next one, once', async () => {
  const known = composeDraft({ id: 'd1', lastError: 'Mailbox full.' })
  const sent = composeDraft({ id: 'd2', subject: 'Offer', state: 'queued', updatedAt: '2026-03-29T10:00:00.000Z' })
  const told = async (drafts: readonly ComposeDraftView[]) => {
    fake.answers.composeDrafts = () => drafts
    await open()
    const text = screen.queryByRole('alert')?.textContent
    cleanup()
    return text
  }
  expect(await told([sent, known])).toBeUndefined()
  const cameBack = { state: 'editing', lastError: 'It was closed.', updatedAt: '2026-03-29T10:00:03.000Z' } as const
  expect(await told([{ ...sent, ...cameBack }, known])).toContain('“Offer”: Not sent — It was closed.')
  expect(await told([{ ...sent, ...cameBack }, known])).toBeUndefined()
})

test('a closed chat about a task leads back to the task, once', async () => {
  await open('/#tasks')
  const request = { key: 'k1', taskId: 'task-1', threadId: null, subject: 'Task · Call', initialQuestion: 'What next?' }
  act(() => given.tasks.onAskVesk(request))
  expect(given.chat.chat).toMatchObject({ isOpen: true, docked: request })
  act(() => given.chat.chat.setOpen(false))
  expect(given.chat.chat.isOpen).toBe(false)
  expect(given.tasks.returnToTask).toMatchObject({ id: 'task-1' })
  act(() => given.tasks.onTaskReturned())
  expect(given.tasks.returnToTask).toBeUndefined()
})

test('a new message opens once, and says why when it can’t', async () => {
  const drafts = fake.hold('createComposeDraft')
  fake.answers.popOutCompose = () => {}
  await open()
  act(() => given.sidebar.onCompose?.())
  act(() => fake.push('appCommand', 'new-message'))
  expect(drafts).toHaveLength(1)
  drafts[0]?.fail('Connect a mailbox before using the Inbox.')
  await pass(500)
  expect(screen.getByRole('alert').textContent).toContain(
    'Could not start a new message: Connect a mailbox before using the Inbox.',
  )
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  const isTaken = () => !fireEvent.keyDown(document.body, { key: 'd' })
  expect(isTaken()).toBe(true) // meant for the new window, it would work the view here
  drafts[1]?.answer({ id: 'd1' } as ComposeDraftView) // no more of it is read
  await pass(0)
  expect(isTaken()).toBe(false)
  expect(fake.calls('popOutCompose')).toEqual([['d1']])
  expect(screen.queryByRole('alert')).toBeNull()
})

test('the menu searches mail from every view, and answers the open conversation', async () => {
  await open()
  act(() => fake.push('appCommand', 'search-mail'))
  expect(given.inbox.searchFocusRequest).toBe(Date.now())
  const reply = vi.fn()
  const end = registerActiveThread({ reply })
  act(() => fake.push('appCommand', 'reply-all'))
  end()
  act(() => fake.push('appCommand', 'reply-all'))
  expect(reply.mock.calls).toEqual([['reply_all']])
})

test('a draft’s own window shows nothing else and asks for nothing', async () => {
  await open('/?compose=d1#mail')
  const [composer, ...others] = screen.getByRole('main').children
  expect([composer?.className, others]).toEqual(['composer', []])
  act(() => sendWindowEvent('tolvane:open-signature'))
  act(() => fake.push('appCommand', 'search-mail'))
  expect(window.location.hash).toBe('#mail')
  expect(fake.calls('storeStatus')).toEqual([])
})
