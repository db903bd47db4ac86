/*
 * Checks that the pills name the filters that are set, and that clearing each pill's key in turn
 * leads back to no filters.
 */
import { expect, test } from 'vitest'
import { activeFilterPills, clearedFilter } from './filters.ts'

const none = { attachments: 'all', tracked: 'all', route: '' } as const

// Only the text up to the first colon is cut off, so "Pellmont: North" stays whole, as does
// "Kelby" without a prefix.
test.each([
  [none, []],
  [
    { attachments: 'with', tracked: 'tracked', route: 'branch:Kelby' } as const,
    ['With attachments', 'AI-tracked', 'Kelby'],
  ],
  [
    { attachments: 'without', tracked: 'untracked', route: 'Kelby' } as const,
    ['Without attachments', 'Not AI-tracked', 'Kelby'],
  ],
  [{ ...none, route: 'vendor:Pellmont: North' }, ['Pellmont: North']],
])('%j shows %j, and each pill can clear its own filter', (filters, labels) => {
  const pills = activeFilterPills(filters)
  expect(pills.map(({ label }) => label)).toEqual(labels)
  const cleared = Object.assign({}, filters, ...pills.map(({ key }) => clearedFilter(key)))
  expect(cleared).toEqual(none)
})
