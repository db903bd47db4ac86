import { expect, test } from 'vitest'
import type { AgentFailureIncidentView } from '#shared/views/agent-runs.ts'
import { ALL_VIEW_IDS } from '../../window/view-ids.ts'
import {
  buildCommands,
  type CommandActions,
  type CommandContext,
  mailSearchCommand,
  matchCommands,
} from './commands.ts'
import { chosenIndex, paletteStep } from './palette-rules.ts'

const done: unknown[][] = []
const note =
  (name: string) =>
  (...args: unknown[]) =>
    void done.push([name, ...args])
const actions: CommandActions = {
  review: note('review'),
  checkAiProvider: note('check'),
  retryFailedItems: note('retry'),
  buildBrief: note('brief'),
  sync: note('sync'),
  undo: note('undo'),
  jump: note('jump'),
  askVesk: note('vesk'),
  newMessage: note('message'),
}
const quiet: CommandContext = {
  unreviewed: 0,
  hasBriefToday: true,
  veskEnabled: true,
  undoable: undefined,
  failures: [],
}
const counts = { all: 9, needs_decision: 6, needs_reply: 0, waiting: 1, fyi: 0, untracked: 0, held: 2 }
const incident = (id: string) =>
  ({ id, agent: 'reviewer', category: 'provider_exit', attempted: 4 }) as unknown as AgentFailureIncidentView

const idsOf = (context: Partial<CommandContext>, query = '') =>
  matchCommands(buildCommands({ ...quiet, ...context }, actions), query).map(({ id }) => id)

test('what waits comes first, and what costs a call never by itself', () => {
  const views = ALL_VIEW_IDS.map((view) => `view-${view}`).sort()
  expect(idsOf({}).slice(0, 3)).toEqual(['new-message', 'ask-vesk', 'sync'])
  expect(idsOf({}).slice(3).sort()).toEqual(views)
  const busy = {
    unreviewed: 3,
    hasBriefToday: false,
    failures: Array.from('abcdefg', incident),
    undoable: { id: 'x', summary: 'Hid a mail' },
  }
  expect(idsOf(busy).slice(0, 9)).toEqual([
    'review',
    'brief',
    'agent-recovery',
    ...Array.from('abcde', (id) => `retry-failure-${id}`),
    'new-message',
  ])
  expect(idsOf(busy).at(-1)).toBe('check-ai-provider')
})

test('each row says what it is about, and does just that', () => {
  const taskCounts = { mine: 1, delegated: 1, overdue: 2, done: 0, open: 2 }
  const rows = buildCommands({ ...quiet, counts, taskCounts, unreviewed: 1, failures: [incident('a')] }, actions)
  const row = (id: string) => rows.find((each) => each.id === id)
  expect(row('review')?.label).toBe('Review 1 new thread')
  expect(row('retry-failure-a')).toMatchObject({
    label: 'Retry failed items · reviewer',
    hint: 'provider exit · 4 attempted',
  })
  expect([row('jump-waiting')?.hint, row('jump-needs_decision')?.hint, row('jump-needs_reply')]).toEqual([
    '1 thread',
    '6 threads',
    undefined,
  ])
  for (const id of ['jump-held', 'jump-waiting', 'jump-overdue-tasks', 'view-cal', 'retry-failure-a']) row(id)?.run()
  expect(done).toEqual([
    ['jump', 'triage', 'all'],
    ['jump', 'triage', 'waiting'],
    ['jump', 'tasks', 'overdue'],
    ['jump', 'cal'],
    ['retry', 'a'],
  ])
})

test.each([
  ['mail', ['new-message', 'sync', 'view-mail']],
  ['  MAIL  all ', ['view-mail']],
  ['2 threads', ['jump-held']],
  ['zzzz', []],
])('"%s" finds %j', (query, found) => {
  expect(idsOf({ counts }, query)).toEqual(found)
})

test('words out of a mail never take back what an agent did with it', () => {
  const undoable = { id: 'x', summary: 'Scored "Your parcel arrives" 12, marked FYI' }
  expect(idsOf({ undoable }, 'parcel arrives')).toEqual([])
  expect(idsOf({ undoable }, 'undo')).toEqual(['undo', 'view-log'])
})

test('free text can be searched for in mail', () => {
  expect(mailSearchCommand('  ', () => {})).toBeNull()
  expect(mailSearchCommand(' fuel ', () => {})?.label).toBe('Search Mail mirror for “fuel”')
})

test('the choice stays with its row when others come and go', () => {
  const rows = [{ id: 'a' }, { id: 'b' }, { id: 'c' }]
  expect(chosenIndex(rows, { index: 0 })).toBe(0)
  expect(chosenIndex(rows, { index: 0, id: 'b' })).toBe(1)
  expect(chosenIndex(rows, { index: 5, id: 'gone' })).toBe(2)
})

test.each([
  ['ArrowDown', false, 'Linux x86_64', 1],
  ['ArrowUp', false, 'MacIntel', -1],
  ['n', true, 'MacIntel', 1],
  ['n', true, 'Linux x86_64', 0],
  ['n', false, 'MacIntel', 0],
])('%s (Ctrl: %s) on %s moves by %i', (key, ctrlKey, platform, step) => {
  expect(paletteStep({ key, ctrlKey }, platform)).toBe(step)
})
