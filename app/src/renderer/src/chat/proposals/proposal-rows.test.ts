/*
 * Checks the rows that `proposalRows` makes of single offers, and which pairs of them
 * `canApplyTogether` lets through. `rowOf` builds each row through the real code, so the previews
 * are tested along with the cues, notes and tones.
 */
import { expect, test } from 'vitest'
import type { ChatProposalView } from '#shared/views/chat.ts'
import { canApplyTogether, proposalRows } from './proposal-rows.ts'

/**
 * The label is the same for every kind, so nothing expected below can have come from it.
 */
const rowOf = (kind: string, args: ChatProposalView['args'] = {}) => {
  const proposal = { id: kind, kind, label: 'Thanks!', args, state: 'offered', undone: false } as const
  const [row] = proposalRows([proposal], { busy: false })
  if (!row) throw new Error('One offer, one row.')
  return row
}

test('whatever the label says, the application says what a press does', () => {
  expect(rowOf('remember_rule', { text: ' Hide all of Kestrel. ' })).toMatchObject({
    label: 'Thanks!',
    cta: 'Save rule',
    note: 'steers all six agents on every future thread',
    tone: 'accent',
    preview: { label: 'Standing rule', body: 'Hide all of Kestrel.' },
  })
  expect(rowOf('hide')).toMatchObject({ cta: 'Hide thread', tone: 'danger', preview: undefined })
  // An unknown kind still gets a usable row: the general cue, no note, and leave to be batched.
  expect(rowOf('sing')).toMatchObject({ cta: 'Apply action', note: undefined, tone: 'default', batchable: true })
})

test.each([
  ['update_task_details', { details: null }, 'Clear the current working details.'],
  ['set_task_owner', { owner: null }, 'You'],
  ['set_task_due', { dueAt: null }, 'No due date'],
  ['set_task_due', { dueAt: '2026-08-21' }, '2026-08-21'],
  ['new_task', { title: 'Call Ana' }, 'Call Ana\nOwner: You\nNo due date'],
  ['new_task', { title: ' ' }, undefined],
  ['snooze', { until: 'next-week' }, 'Next Monday, calculated when you apply it.'],
  ['refile', { category: 'untracked' }, 'Category: untracked\nReason: (missing)'],
  ['draft_reply', {}, undefined],
])('%s with %o is previewed as %o', (kind, args, body) => {
  expect(rowOf(kind, args).preview?.body).toBe(body)
})

// The pairs fail for different reasons: `hide` and `remember_fact` are never batchable, whereas
// `snooze` is refused only beside `complete`, and `complete_task` only beside `reopen_task`.
test.each([
  ['complete_task', 'add_task_note', true],
  ['complete_task', 'reopen_task', false],
  ['complete', 'snooze', false],
  ['complete', 'new_task', true],
  ['refile', 'draft_reply', true],
  ['refile', 'hide', false],
  ['refile', 'remember_fact', false],
])('%s and %s with one press: %s', (one, other, together) => {
  expect(canApplyTogether([rowOf(one), rowOf(other)])).toBe(together)
})
