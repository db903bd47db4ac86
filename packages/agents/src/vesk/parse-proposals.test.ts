import { expect, test } from 'vitest'
import { parseProposals } from './parse-proposals.ts'

const offer = (kind: unknown, fields: object = {}) => ({ kind, label: ' Do it ', ...fields })

test.each<[string, unknown, object | string]>([
  ['a rule', offer('remember_rule', { text: ' Answer Ana first. ' }), { text: 'Answer Ana first.' }],
  ['a rule without text', offer('remember_rule', { text: ' ' }), 'remember_rule'],
  [
    'a fact of unknown certainty',
    offer('remember_fact', { statement: 'Ana owns rates.', category: 'person', confidence: null }),
    { statement: 'Ana owns rates.', category: 'person', confidence: 'high' },
  ],
  ['a fact under a word for mail', offer('remember_fact', { statement: 'x', category: 'fyi' }), 'remember_fact'],
  ['a refile', offer('refile', { category: ' fyi ', reason: 'News.' }), { category: 'fyi', reason: 'News.' }],
  ['a snooze for some day', offer('snooze', { until: 'someday' }), 'snooze'],
  ['a task for a day that there is not', offer('new_task', { title: 'Call', due_at: '2026-02-30' }), { title: 'Call' }],
  ['a due date in words', offer('set_task_due', { due_at: 'next Friday' }), 'set_task_due'],
  ['no due date any more', offer('set_task_due', { due_at: null }), { dueAt: null }],
  ['a due date that was left out', offer('set_task_due'), 'set_task_due'],
  [
    'a time with an offset',
    offer('set_task_due', { due_at: '2026-08-19T09:41:00+02:00' }),
    { dueAt: '2026-08-19T07:41:00.000Z' },
  ],
  ['a time on a day that there is not', offer('set_task_due', { due_at: '2026-02-30T09:00:00Z' }), 'set_task_due'],
  ['the task given back', offer('set_task_owner', { owner: null }), { owner: null }],
  ['blank details', offer('update_task_details', { details: '' }), 'update_task_details'],
  ['a draft without a direction', offer('draft_reply', { draft_instructions: ' ' }), {}],
  ['fields that no kind has', offer('hide', { __tolvane_task_revision: 'x' }), {}],
  ['a kind that there is not', offer('delete_thread'), 'delete_thread'],
  ['no kind', offer(7), '(unnamed)'],
  ['no label', { kind: 'hide', label: '' }, 'hide'],
  ['a number', 5, '(unreadable)'],
])('%s', (_, item, expected) => {
  const { proposals, dropped } = parseProposals([item])
  if (typeof expected === 'string') expect({ proposals, dropped }).toEqual({ proposals: [], dropped: [expected] })
  else expect({ args: proposals[0]?.args, dropped }).toEqual({ args: expected, dropped: [] })
})

test('the first good offer of a kind counts, and a bad one before it is told', () => {
  const items = [offer('snooze', { until: 'x' }), offer('snooze', { until: 'tomorrow' }), offer('hide'), offer('hide')]
  const { proposals, dropped } = parseProposals(items)
  expect(proposals.map(({ kind, label }) => `${kind}: ${label}`)).toEqual(['snooze: Do it', 'hide: Do it'])
  expect(dropped).toEqual(['snooze'])
  expect(parseProposals('none')).toEqual({ proposals: [], dropped: [] })
})
