import { expect, test } from 'vitest'
import type { MailLocationView } from '#shared/views/mailbox.ts'
import { locationDepth, ownLocations, sourceLocation } from './locations.ts'

function location(id: string, more: Partial<MailLocationView> = {}): MailLocationView {
  return {
    id,
    displayName: id,
    kind: 'folder',
    parentId: null,
    systemRole: null,
    watched: false,
    canMoveTo: true,
    ...more,
  }
}

test('depth ends at a missing parent, in a circle, and at eight', () => {
  const chain = Array.from({ length: 12 }, (_, index) => location(`${index}`, { parentId: `${index - 1}` }))
  const circle = [location('a', { parentId: 'b' }), location('b', { parentId: 'a' })]
  const depths = (all: MailLocationView[]) => all.map((each) => locationDepth(each, all))
  expect(depths(chain)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 8, 8, 8])
  expect(depths(circle)).toEqual([1, 1])
  expect(depths([location('own', { parentId: 'own' })])).toEqual([0])
})

test('locations of the mailbox itself have no row among the user’s own', () => {
  const all = [
    location('in', { systemRole: 'Inbox' }),
    location('junk', { systemRole: 'junkemail' }),
    location('starred', { systemRole: 'starred' }),
    location('vendors'),
  ]
  expect(ownLocations(all).map(({ id }) => id)).toEqual(['starred', 'vendors'])
})

test.each([
  ['vendors', 'folders', 'vendors'],
  ['@all', 'labels', 'in'],
  ['@all', 'folders', 'in'],
  ['@archive', 'folders', undefined],
  ['@all', undefined, undefined],
  ['', 'folders', undefined],
  ['sent', 'folders', undefined],
  ['sent', 'labels', 'sent'],
] as const)('from "%s" in a mailbox of %s, mail is taken out of %s', (shown, model, source) => {
  const locations = [location('in', { systemRole: 'inbox' }), location('sent', { systemRole: 'sentitems' })]
  expect(sourceLocation(shown, locations, model)).toBe(source)
})
