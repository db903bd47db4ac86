/*
 * Drives the rendered header as a user would, through its buttons and menus, and checks what it
 * reports to its owner and where the focus ends up. The props stay as `show` set them, since the
 * reports go to a mock and nothing feeds them back.
 */
import { fireEvent, render, screen, within } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { RouteCountsView } from '#shared/views/triage.ts'
import type { InboxFilters } from './filters.ts'
import { InboxHeader } from './InboxHeader.tsx'

/**
 * Filters and sort order share this mock, so an exact list of calls also proves that the other
 * callback stayed silent. It must be cleared before each test, or earlier reports would count.
 */
const report = vi.fn()
beforeEach(() => report.mockClear())

const ROUTES = { branches: [{ name: 'Kelby', threads: 1204 }], vendors: [{ name: 'Pellmont', threads: 3 }] }

function show(filters: Partial<InboxFilters> = {}, routes: RouteCountsView = ROUTES): void {
  const ignore = () => {}
  render(
    <InboxHeader
      title="Inbox"
      meta="3 conversations"
      search=""
      filtersShown
      filters={{ read: 'all', attachments: 'all', tracked: 'all', route: '', ...filters }}
      sort="date_desc"
      routes={routes}
      railHidden={false}
      searchRef={null}
      showRailRef={null}
      onFilters={report}
      onSort={report}
      onSearch={ignore}
      onShowRail={ignore}
      onMobileFolders={ignore}
    />,
  )
}

const button = (name: string) => screen.getByRole('button', { name })

// A null change stands for a choice already in force, which must report nothing and still close
// the menu.
test.each([
  ['Filter', 'Attachments', 'With attachments', { attachments: 'with' }],
  ['Filter', 'AI-tracked', 'Not tracked', { tracked: 'untracked' }],
  ['Filter', 'AI-tracked', 'Any', null],
  ['Filter', 'Branches', 'Kelby', { route: 'branch:Kelby' }],
  ['Filter', 'Vendors', 'Pellmont', { route: 'vendor:Pellmont' }],
  ['Sort order: Newest', null, 'Oldest', 'date_asc'],
  ['Sort order: Newest', null, 'Newest', null],
])('%s, %s, %s reports %j', (opener, group, choice, change) => {
  show()
  fireEvent.click(button(opener))
  // The search is kept to one group because "Any" stands in several. The sort menu has no groups,
  // so there the whole menu is searched.
  const place = group ? screen.getByRole('group', { name: group }) : screen.getByRole('menu')
  fireEvent.click(within(place).getByText(choice))
  expect(report.mock.calls).toEqual(change ? [[change]] : []) // the list goes back to its beginning with each report
  expect(screen.queryByRole('menu')).toBeNull()
  expect(document.activeElement).toBe(button(opener))
})

// "read" is a value that neither segment stands for, so both clicks report. With "all", the first
// click is dropped and only the second comes through.
test.each([
  ['all', [[{ read: 'unread' }]]],
  ['unread', [[{ read: 'all' }]]],
  ['read', [[{ read: 'all' }], [{ read: 'unread' }]]],
] as const)('with read "%s", the switch offers only what is not in force', (read, reports) => {
  show({ read })
  fireEvent.click(button('All'))
  fireEvent.click(button('Unread'))
  expect(report.mock.calls).toEqual(reports)
})

test('a filter can be removed by its pill, and the focus stays beside it', () => {
  // This vendor isn't among the routes, yet its pill must show, as the label is taken from the
  // filter itself.
  show({ attachments: 'with', route: 'vendor:Gone since' })
  expect(button('Filter, 2 active').textContent).toBe('Filter · 2')
  fireEvent.click(button('Remove filter: Gone since'))
  expect(report.mock.calls).toEqual([[{ route: '' }]])
  expect(document.activeElement).toBe(button('Filter, 2 active'))
})

test('without routes there is nothing to choose from but any', () => {
  show({}, { branches: [], vendors: [] })
  fireEvent.click(button('Filter'))
  // The text is the group's label, the check mark and the one row, which leaves no room for empty
  // "Branches" or "Vendors" headings.
  expect(screen.getByRole('group', { name: 'Branch or vendor' }).textContent).toBe('Branch or vendor✓Any')
})
