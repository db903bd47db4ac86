import { expect, test } from 'vitest'
import { addSeparator, focusableIndexes, type MenuItem, nextFocus, trimTrailing } from './menu-items.ts'

const item = (id: string, disabled = false): MenuItem => ({ kind: 'item', id, label: id, disabled, run() {} })
const heading: MenuItem = { kind: 'label', id: 'owner', text: 'Owner' }
const ids = (items: readonly MenuItem[]) => items.map(({ id }) => id)

test('a group that comes out empty leaves neither a rule nor a heading', () => {
  const items: MenuItem[] = []
  addSeparator(items, 'first')
  items.push(item('read'))
  addSeparator(items, 'second')
  addSeparator(items, 'third')
  items.push(item('done'))
  addSeparator(items, 'fourth')
  items.push(heading)
  expect(ids(trimTrailing(items))).toEqual(['read', 'second', 'done'])
  expect(trimTrailing([heading])).toEqual([])
})

const menu = [heading, item('read', true), item('reply'), heading, item('done'), item('hide', true)]

test('the arrows stop only where something can be run, and wrap', () => {
  expect(focusableIndexes(menu)).toEqual([2, 4])
  const down = [null, 2, 4, 1, 5].map((from) => nextFocus(menu, from, 1))
  expect(down).toEqual([2, 4, 2, 2, 2])
  const up = [null, 4, 2, 5, 3].map((from) => nextFocus(menu, from, -1))
  expect(up).toEqual([4, 2, 4, 4, 2])
  expect(nextFocus([heading, item('read', true)], 0, -1)).toBeNull()
})
