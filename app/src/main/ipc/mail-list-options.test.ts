/*
 * Checks that list options from a window are read strictly: only a true boolean shows hidden mail,
 * and a route that doesn't fit is dropped without an error.
 */
import { expect, test } from 'vitest'
import { parseMailListOptions } from './mail-list-options.ts'

// A route splits at its first colon, so 'vendor:A:B' names 'A:B'.
test.each([
  [undefined, { includeHidden: false }],
  [null, { includeHidden: false }],
  [{ includeHidden: 'true' }, { includeHidden: false }],
  [{ includeHidden: 1 }, { includeHidden: false }],
  [{ includeHidden: true, route: 'branch:' }, { includeHidden: true }],
  [{ route: 'owner:Ana' }, { includeHidden: false }],
  [{ route: ['branch:Harbour'] }, { includeHidden: false }],
  [{ route: 'branch:Harbour' }, { includeHidden: false, route: { kind: 'branch', name: 'Harbour' } }],
  [{ route: 'vendor:A:B' }, { includeHidden: false, route: { kind: 'vendor', name: 'A:B' } }],
])('%o covers %o', (sent, options) => {
  expect(parseMailListOptions(sent)).toEqual(options)
})
