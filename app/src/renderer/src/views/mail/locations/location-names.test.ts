/*
 * Checks which locations count as taking a name at the top level, and which names are then refused
 * and with what words.
 */
import { expect, test } from 'vitest'
import { locationNameProblem, topLevelLocationNames } from './location-names.ts'

test('only what lies at the top level takes a name', () => {
  const names = topLevelLocationNames([
    { displayName: 'Inbox', parentId: null, kind: 'folder' },
    { displayName: 'Vendors', parentId: 'inbox', kind: 'folder' },
    { displayName: 'Claims', parentId: null, kind: 'label' },
    { displayName: 'All Mail', parentId: null, kind: 'virtual' },
  ])
  // Vendors lies inside another folder and All Mail is virtual, so neither takes its name.
  expect(names).toEqual(['Inbox', 'Claims'])
  expect(locationNameProblem('Vendors', names, 'folder')).toBeNull()
})

test.each([
  ['  Claims ', 'folder', null],
  ['vendors', 'folder', 'A folder named “vendors” already exists.'],
  [' Q3 FREIGHT ', 'label', 'A label named “Q3 FREIGHT” already exists.'],
  ['Vendors/North', 'folder', 'A folder name cannot contain / or \\.'],
  ['Vendors\\North', 'label', 'A label name cannot contain / or \\.'],
  ['   ', 'folder', 'Enter a name for the folder.'],
] as const)('"%s" as a %s: %s', (name, noun, problem) => {
  // The existing ' Vendors' has a blank and 'Q3 freight' another case, so both sides must be
  // normalised to match. The message quotes the name as typed, without its outer blanks.
  expect(locationNameProblem(name, ['Inbox', ' Vendors', 'Q3 freight'], noun)).toBe(problem)
})
