import { expect, test, vi } from 'vitest'
import type { MenuItem } from '../../components/menu/menu-items.ts'
import { buildTaskMenu, type TaskMenuActions, type TaskMenuContext, type TaskMenuTarget } from './task-menu.ts'

const target: TaskMenuTarget = {
  id: '1',
  title: 'Call Ana',
  threadId: 't1',
  owner: null,
  dueAt: null,
  done: false,
  createdByActionId: 'a1',
}
const everything = { owner: 'Ana', dueAt: '2026-08-19' }

const asked = vi.fn()
const actions = new Proxy({} as TaskMenuActions, {
  get:
    (_, name) =>
    (...args: unknown[]) =>
      asked([name, ...args].join(' ')),
})
const build = (more: Partial<TaskMenuTarget & TaskMenuContext> = {}) =>
  buildTaskMenu({ ...target, ...more }, { count: 1, busy: false, ...more }, actions)
const items = (menu: readonly MenuItem[]) => menu.filter((entry) => entry.kind === 'item')
const read = (menu: readonly MenuItem[]) =>
  menu.map((entry) => {
    if (entry.kind === 'separator') return '—'
    if (entry.kind === 'label') return `${entry.text}:`
    return [entry.label, entry.disabled && '(disabled)', entry.danger && '(danger)'].filter(Boolean).join(' ')
  })

test.each<[string, Partial<TaskMenuTarget & TaskMenuContext>, readonly string[]]>([
  [
    'the user’s own task from a mail',
    {},
    [
      'Read the thread it came from',
      '—',
      'Mark done',
      '—',
      'Owner:',
      'Hand it to someone…',
      '—',
      'Remove the task (danger)',
    ],
  ],
  [
    'somebody’s task, written by hand',
    { ...everything, threadId: null, createdByActionId: null },
    ['Mark done', '—', 'Owner:', 'Reassign from Ana…', 'Take it back', '—', 'Clear the due date'],
  ],
  [
    'four tasks',
    { ...everything, count: 4 },
    [
      'Read the thread it came from (disabled)',
      '—',
      'Mark 4 tasks done',
      '—',
      'Owner:',
      'Reassign from Ana… (disabled)',
      'Take 4 tasks back',
      '—',
      'Clear the dates on 4 tasks',
      '—',
      'Remove 4 tasks (danger)',
    ],
  ],
  ['a finished task', { ...everything, done: true }, ['Read the thread it came from', '—', 'Remove the task (danger)']],
  ['a finished one that was written by hand', { done: true, threadId: null, createdByActionId: null }, []],
])('the menu of %s', (_case, given, labels) => {
  expect(read(build(given))).toEqual(labels)
})

test('while something runs, nothing else is begun', () => {
  const enabled = items(build({ ...everything, busy: true })).filter(({ disabled }) => !disabled)
  expect(enabled.map(({ id }) => id)).toEqual(['open-thread'])
})

test('each item does its own', () => {
  const does = items(build(everything)).map(({ id, run }) => {
    asked.mockClear()
    run()
    return `${id}: ${asked.mock.calls.join()}`
  })
  expect(does).toEqual([
    'open-thread: openThread',
    'complete: complete',
    'hand-over: handOver',
    'take-back: takeBack',
    'clear-due: clearDue',
    'remove: remove a1',
  ])
})
