import { expect, test } from 'vitest'
import { addSeparator, type MenuItem, trimTrailing } from './menu-items.ts'

const item = (id: string): MenuItem => ({ kind: 'item', id, label: id, disabled: false, run() {} })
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
