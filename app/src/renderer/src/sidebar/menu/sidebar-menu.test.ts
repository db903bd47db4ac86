/*
 * Checks the menu of a sidebar row in two ways: which items and separators a given state of the
 * row brings, and that each item runs its own action. Both start from one plain row, and each case
 * overrides just what differs.
 */
import { expect, test } from 'vitest'
import { buildSidebarMenu, type SidebarMenuActions, type SidebarMenuTarget } from './sidebar-menu.ts'

const ROW: SidebarMenuTarget = { hidden: false, hiddenInSection: 0, navigable: true, computed: false }
/**
 * Enough for the tests that look at labels and run nothing.
 */
const ACTIONS: SidebarMenuActions = { open() {}, rename() {}, toggleHidden() {}, restoreHidden() {}, remove() {} }

/**
 * A separator becomes a dash, so the expected texts also pin where the groups divide, and that
 * none begins or ends the menu.
 */
const textOf = (target: SidebarMenuTarget) =>
  buildSidebarMenu(target, ACTIONS).map((item) => (item.kind === 'item' ? item.label : '—'))

// The count includes the row itself, so a count of 1 offers no "Show all", while 4 does.
test.each([
  ['a row', {}, 'Go here, —, Rename…, Hide this row, —, Remove this row'],
  ['a row that leads nowhere', { navigable: false }, 'Rename…, Hide this row, —, Remove this row'],
  ['a hidden row', { hidden: true, hiddenInSection: 1 }, 'Rename…, Show this row, —, Remove this row'],
  [
    'a hidden row among others',
    { hidden: true, hiddenInSection: 4 },
    'Rename…, Show this row, Show all 4 hidden here, —, Remove this row',
  ],
  ['a route', { computed: true }, 'Go here, —, Hide this row'],
  ['a hidden route', { computed: true, hidden: true, hiddenInSection: 3 }, 'Show this row, Show all 3 hidden here'],
])('the menu of %s', (_what, state, items) => {
  expect(textOf({ ...ROW, ...state }).join(', ')).toBe(items)
})

test('each item does what it says', () => {
  const done: string[] = []
  const actions: SidebarMenuActions = {
    open: () => done.push('open'),
    rename: () => done.push('rename'),
    toggleHidden: () => done.push('hide'),
    restoreHidden: () => done.push('show all'),
    remove: () => done.push('remove'),
  }
  // Two hidden rows bring the "Show all" item in, so that all five actions have an item to run.
  for (const item of buildSidebarMenu({ ...ROW, hiddenInSection: 2 }, actions)) if (item.kind === 'item') item.run()
  expect(done).toEqual(['open', 'rename', 'hide', 'show all', 'remove'])
})
