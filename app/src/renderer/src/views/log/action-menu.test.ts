/*
 * Checks the menu built for an entry: when undo is disabled and with which reason, and who can be
 * judged. The menu is built directly from plain data and mock actions, with no rendering.
 */
import { expect, test, vi } from 'vitest'
import { type ActionMenuTarget, buildActionMenu } from './action-menu.ts'

const entry: ActionMenuTarget = {
  id: 'a1',
  summary: 'Filed "Offer" as needs reply',
  agent: 'reviewer',
  reversible: true,
  hasSideEffect: false,
}
const actions = { undo: vi.fn(), judge: vi.fn() }

/**
 * Keeps the real items and drops other kinds, so that undo, good and wrong can be read by
 * position.
 */
const items = (more: Partial<ActionMenuTarget> = {}, busy = false) =>
  buildActionMenu({ ...entry, ...more }, { busy }, actions).filter((item) => item.kind === 'item')

// The rows also pin the order of reasons: a side effect outranks an earlier undo, which outranks a
// missing way back.
test.each<[Partial<ActionMenuTarget>, string | undefined]>([
  [{}, undefined],
  [{ reversible: false }, 'Recorded with no way back — there is no prior state to restore.'],
  [{ reversible: false, undoneAt: '2026-03-29' }, 'Already undone.'],
  [
    { reversible: false, undoneAt: '2026-03-29', hasSideEffect: true },
    'This left the machine. Nothing recalls a sent message.',
  ],
])('an entry with %j can be undone, or says why not', (more, note) => {
  const [undo] = items(more)
  expect(undo).toMatchObject({ label: 'Undo this', hint: 'u', disabled: note !== undefined })
  expect(undo?.note).toBe(note)
})

test('an agent’s entry can be judged, and the user’s own can’t', () => {
  const [, good, wrong] = items({ verdict: 'wrong' })
  expect([good?.check, wrong?.check]).toEqual([false, true])
  good?.run()
  wrong?.run()
  expect(actions.judge.mock.calls).toEqual([['good'], ['wrong']])
  // Counted without the filter, so the user's own entry has the undo item and nothing else.
  expect(buildActionMenu({ ...entry, agent: 'system' }, { busy: false }, actions)).toHaveLength(1)
  expect(items({}, true).every(({ disabled }) => disabled)).toBe(true)
})
