/*
 * Checks how a mail toolbar is laid out in two steps. The first takes the widths of the actions
 * and the room there is, and tells which ids stay on the row and which go to the overflow. The
 * second takes the ids that stayed and puts separators between the groups they belong to.
 */
import { expect, test } from 'vitest'
import { fitActions } from './fit-actions.ts'
import { toolbarPlan } from './toolbar-plan.ts'

const action = (id: string, width: number, primary = false) => ({ id, width, primary })
const [a, b, c, d] = ['a', 'b', 'c', 'd'].map((id) => action(id, 50)) as [Sized, Sized, Sized, Sized]
type Sized = ReturnType<typeof action>

// Three actions of 50 with two gaps of 4 need exactly 158. At 157 the button of 30 must fit as
// well: 50 + 4 + 50 + 4 + 30 = 138, so two stay.
test.each([
  ['all of them', [a, b, c], 158, 4, 30, 'a b c', ''],
  ['one px less, so the button needs room too', [a, b, c], 157, 4, 30, 'a b', 'c'],
  ['the primary one in its own place', [a, b, action('reply', 60, true), d], 130, 4, 30, 'reply', 'a b d'],
  ['the primary one although it has no room', [action('reply', 60, true), b], 80, 4, 30, 'reply', 'b'],
  ['narrow ones after a wide one', [action('wide', 150), action('x', 30), action('y', 20)], 150, 6, 34, 'x y', 'wide'],
  ['nothing', [], 0, 6, 34, '', ''],
])('on the row stay %s', (_, items, available, gap, moreWidth, inline, overflow) => {
  const fit = fitActions(items, available, { gap, moreWidth })
  expect([fit.inline.join(' '), fit.overflow.join(' ')]).toEqual([inline, overflow])
})

test.each([
  ['reply forward archive done', 'reply forward · archive · done'],
  ['reply done', 'reply · done'],
  ['archive', 'archive'],
  ['', ''],
])('with "%s" the row reads "%s"', (inline, row) => {
  // A group with nothing left on the row leaves no separator: "reply done" has one dot, although
  // Filing stands between.
  const group = (label: string, ...ids: string[]) => ({
    label,
    actions: ids.map((id) => ({ id, label: id, onSelect() {} })),
  })
  const groups = [group('Mailbox', 'reply', 'forward'), group('Filing', 'archive'), group('Tolvane', 'done')]
  const plan = toolbarPlan(groups, inline.split(' '))
  expect(plan.map((item) => (item.kind === 'action' ? item.action.id : '·')).join(' ')).toBe(row)
})
