/*
 * Checks the menu that `buildMailMenu` makes for a mail row: which items stand in it, how they are
 * worded for one thread or many, when they are disabled and why, and what each one calls. `build`
 * starts from a plain row with every agent on, and each test changes only what it is about. The
 * actions are recorded by one mock, `asked`, which is shared by the whole file and has to be
 * cleared before it is read per item.
 */
import { expect, test, vi } from 'vitest'
import type { MenuItem } from '../components/menu/menu-items.ts'
import { buildMailMenu, type MailMenuActions, type MailMenuContext, type MailMenuTarget } from './mail-menu.ts'

const target: MailMenuTarget = { threadId: 't1', subject: 'Offer', markedUnread: false, hidden: false }
const context: MailMenuContext = {
  count: 1,
  drafterEnabled: true,
  taskerEnabled: true,
  veskEnabled: true,
  busy: false,
}

const asked = vi.fn()
/**
 * Any name that is read gives a function, so `openChat` counts as present and the chat is offered.
 * Reading records nothing; only a call does, as text such as `undo a1`.
 */
const actions = new Proxy({} as MailMenuActions, {
  get:
    (_, name) =>
    (...args: unknown[]) =>
      asked([name, ...args].join(' ')),
})

/**
 * The same changes go into target and context alike, so a test need not say which of the two a
 * field belongs to.
 */
const build = (more: Partial<MailMenuTarget & MailMenuContext> = {}) =>
  buildMailMenu({ ...target, ...more }, { ...context, ...more }, actions)
const items = (menu: readonly MenuItem[]) => menu.filter((entry) => entry.kind === 'item')
const find = (menu: readonly MenuItem[], id: string) => items(menu).find((item) => item.id === id)
/**
 * One line for each entry, so that a whole menu can be compared at once. Notes are left out here
 * and have a test of their own.
 */
const read = (menu: readonly MenuItem[]) =>
  menu.map((entry) => {
    if (entry.kind === 'separator') return '—'
    if (entry.kind === 'label') return `${entry.text}:`
    const { label, hint, disabled, danger } = entry
    return [label, hint && `(${hint})`, disabled && 'disabled', danger && 'danger'].filter(Boolean).join(' ')
  })

test('the menu of a row, and of six', () => {
  expect(read(build())).toEqual([
    'Read (o)',
    'Draft a reply',
    'Open a chat (c)',
    '—',
    'Tasks:',
    'Find commitments',
    'New task…',
    '—',
    'Mark unread (here)',
    'Snooze to tomorrow (s)',
    'Mark done',
    'Hide danger',
  ])
  // An undoable action is given, yet no undo stands at the end: it is offered for a single thread
  // only. The three items that need one thread stay in place, disabled.
  expect(read(build({ count: 6, markedUnread: true, undoableActionId: 'a1' }))).toEqual([
    'Read (o) disabled',
    'Draft replies 6 threads',
    'Open a chat (c) disabled',
    '—',
    'Tasks:',
    'Find commitments in 6 threads',
    'New task… disabled',
    '—',
    'Clear the unread mark on 6 threads (here)',
    'Snooze 6 threads to tomorrow (s)',
    'Mark 6 threads done',
    'Hide 6 threads danger',
  ])
  expect(read(build({ undoableActionId: 'a1' })).slice(-2)).toEqual(['—', 'Undo the last action here (u)'])
})

// The builder returns early for a hidden thread, so this one item is the whole menu. It still
// follows `busy`.
test('a hidden thread can only come back', () => {
  expect(read(build({ hidden: true }))).toEqual(['Restore to the list'])
  expect(read(build({ hidden: true, count: 4, busy: true }))).toEqual(['Restore 4 threads disabled'])
})

// These two set `disabled: false` themselves, which outweighs `busy`. The others, undo and retry
// among them, take it over.
test('while something runs, nothing else is begun', () => {
  const menu = build({ busy: true, undoableActionId: 'a1', recoveryIncidentId: 'i1' })
  const enabled = items(menu).filter(({ disabled }) => !disabled)
  expect(enabled.map(({ id }) => id)).toEqual(['open', 'new-task'])
})

// Where two reasons hold, as for a chat with the Vesk off and six threads, the one about the count
// wins, because it is spread last.
test.each<[string, Partial<MailMenuContext>, string | undefined]>([
  ['draft', { drafterEnabled: false }, 'The Drafter is turned off — see Agents.'],
  ['draft', { taskerEnabled: false }, undefined],
  ['extract-tasks', { taskerEnabled: false }, 'The Tasker is turned off — see Agents.'],
  ['extract-tasks', { drafterEnabled: false }, undefined],
  ['chat', { veskEnabled: false }, 'The Vesk is turned off — see Agents.'],
  ['chat', { veskEnabled: false, count: 6 }, 'A conversation is about one thread.'],
  ['open', { count: 6 }, 'Reading opens one thread at a time.'],
  ['new-task', { count: 6 }, 'A written task belongs to one thread.'],
])('%s with %j says why it can’t run', (id, more, note) => {
  // Without a note the item has to be enabled, so the rows with `undefined` prove that turning off
  // one agent leaves the other's item alone.
  expect(find(build(more), id)).toMatchObject({ disabled: note !== undefined, ...(note && { note }) })
})

// A count of 0 is worded like a missing one, so that no "(0)" appears.
test('a failure that names the thread can be retried', () => {
  const label = (recoveryCount?: number) =>
    find(build({ recoveryIncidentId: 'i1', recoveryCount }), 'retry-failed-items')?.label
  expect(label(3)).toBe('Retry failed items (3)')
  expect(label(0)).toBe('Retry failed items')
  expect(label()).toBe('Retry failed items')
})

test('each item does its own, and building the menu does nothing', () => {
  // Three menus are needed to reach every item: marking read and unread exclude each other, and a
  // hidden thread has nothing but `unhide`.
  const menus = [
    build({ undoableActionId: 'a1', recoveryIncidentId: 'i1' }),
    build({ markedUnread: true }),
    build({ hidden: true }),
  ]
  expect(asked).not.toHaveBeenCalled()
  const does = menus.flatMap(items).map(({ id, run }) => {
    asked.mockClear()
    run()
    return `${id}: ${asked.mock.calls.join()}`
  })
  // Items that stand in more than one menu do the same in each and fall together in the set. It
  // keeps the order of first appearance, which is why `mark-read` and `unhide` come last.
  expect([...new Set(does)]).toEqual([
    'open: open',
    'draft: draftReply',
    'chat: openChat',
    'extract-tasks: extractTasks',
    'new-task: newTask',
    'retry-failed-items: retryFailedItems',
    'mark-unread: markUnread true',
    'snooze: snooze',
    'complete: complete',
    'hide: hide true',
    'undo: undo a1',
    'mark-read: markUnread false',
    'unhide: hide false',
  ])
})
