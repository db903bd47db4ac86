/*
 * Checks how the Sorter's counts become sidebar sections, where these go in a stored layout, and
 * how preferences and the one-list view change them. The layout cases chain the functions in a
 * fixed order: counts are put into the layout first, preferences are laid over the result, and
 * only then is one list picked. That order matters because the sizes count rows by the hidden
 * flags that the preferences set. The other cases call the small helpers for focus, moving and
 * searching directly.
 */
import { expect, test } from 'vitest'
import type { SidebarSection } from '#shared/views/sidebar.ts'
import {
  filterRouteItems,
  moveRouteItem,
  overlayRoutePrefs,
  type RouteSectionPrefs,
  routeSidebarSections,
  routeTabForFocus,
  withRouteGroup,
  withRouteSections,
} from './route-queues.ts'

/**
 * Lyon is in both lists, so ids made from the bare name would clash. Acme comes second, so a saved
 * order that puts it first is visible in the result.
 */
const COUNTS = {
  branches: [{ name: 'Lyon', threads: 3 }],
  vendors: [
    { name: 'Lyon', threads: 9 },
    { name: 'Acme', threads: 2 },
  ],
}
const NO_PREFS: RouteSectionPrefs = { collapsed: [], hidden: [], sortModes: {}, order: {} }

/**
 * One empty section for each word: 'views mine' gives two, at positions 0 and 1.
 */
function stored(ids: string): SidebarSection[] {
  return ids.split(' ').map((id, position) => {
    return { id, title: id, position, collapsed: 0, small: 0, sortMode: 'manual', items: [] }
  })
}

const ids = (layout: readonly SidebarSection[]) => layout.map(({ id }) => id).join(' ')
const rowIds = (section: SidebarSection | undefined) => section?.items.map(({ id }) => id)

test('a branch and a vendor of one name are two rows that lead to different mail', () => {
  expect(routeSidebarSections(COUNTS)).toMatchObject([
    { id: 'branches', title: 'Branches', items: [{ id: 'route:branch:Lyon', view: 'mail', focus: 'branch:Lyon' }] },
    { id: 'vendors', title: 'Vendors', items: [{ id: 'route:vendor:Lyon', focus: 'vendor:Lyon' }, { label: 'Acme' }] },
  ])
})

// In turn: right behind 'awaiting'; without it, before 'system'; with neither, at the end. In the
// last row the lists already there are taken out first, so they are neither doubled nor left in
// their old order.
test.each([
  ['views awaiting mine', 'views awaiting branches vendors mine'],
  ['views system', 'views branches vendors system'],
  ['views mine', 'views mine branches vendors'],
  ['awaiting vendors branches mine', 'awaiting branches vendors mine'],
])('the lists go into the layout %s', (before, after) => {
  expect(ids(withRouteSections(stored(before), COUNTS))).toBe(after)
})

test('without labels the layout stays as it is', () => {
  const layout = stored('views awaiting')
  // `toBe` asks for the very same array, not an equal copy.
  expect(withRouteSections(layout, undefined)).toBe(layout)
  expect(withRouteSections(layout, { branches: [], vendors: [] })).toBe(layout)
  expect(withRouteGroup(layout, 'vendors', true)).toEqual({ layout, sizes: { branches: 0, vendors: 0 } })
})

test('each list is arranged by its own preferences', () => {
  // The saved order names a row that no longer exists and names Acme twice. The unknown id is
  // skipped, the second Acme finds its row already used, and Lyon, which the order leaves out,
  // follows at the end.
  const [views, branches, vendors] = overlayRoutePrefs(withRouteSections(stored('awaiting'), COUNTS), {
    collapsed: ['vendors'],
    hidden: ['route:vendor:Lyon'],
    sortModes: { vendors: 'volume' },
    order: { vendors: ['route:vendor:Acme', 'route:vendor:gone', 'route:vendor:Acme'] },
  })
  expect(views).toEqual(stored('awaiting')[0])
  expect(branches).toMatchObject({ collapsed: 0, sortMode: 'manual', items: [{ hidden: 0 }] })
  expect(vendors).toMatchObject({
    collapsed: 1,
    sortMode: 'volume',
    items: [{ label: 'Acme', hidden: 0 }, { hidden: 1 }],
  })
  expect(vendors?.items).toHaveLength(2)
})

test('one section shows one of the lists, in the place of both', () => {
  const layout = overlayRoutePrefs(withRouteSections(stored('views awaiting mine'), COUNTS), {
    ...NO_PREFS,
    collapsed: ['vendors'],
    hidden: ['route:vendor:Acme'],
  })
  // The `false` given here wins over the stored fold of 'vendors', so `collapsed` is 0 below. Acme
  // is hidden, which leaves one vendor in the sizes.
  const { layout: grouped, sizes } = withRouteGroup(layout, 'vendors', false)
  expect(ids(grouped)).toBe('views awaiting vendors mine')
  expect(grouped[2]).toMatchObject({ title: 'Routes', collapsed: 0 })
  expect(sizes).toEqual({ branches: 1, vendors: 1 })
  expect(withRouteGroup(layout, 'branches', true).layout[2]).toMatchObject({ id: 'branches', collapsed: 1 })
})

test('a list that is not there gives way to the other', () => {
  const layout = withRouteSections(stored('views'), { ...COUNTS, branches: [] })
  expect(rowIds(withRouteGroup(layout, 'branches', false).layout[1])).toEqual([
    'route:vendor:Lyon',
    'route:vendor:Acme',
  ])
})

test.each([
  ['mail', 'vendor:Acme', 'vendors'],
  ['mail', 'branch:Lyon', 'branches'],
  ['mail', undefined, undefined],
  ['triage', 'needs_reply', undefined],
])('%s narrowed to %s is in the list %s', (view, focus, list) => {
  expect(routeTabForFocus(view, focus)).toBe(list)
})

// The held row is taken out before the target is looked up: moving a before c searches 'bc', finds
// place 1 and gives 'bac'. An unknown target means the end, an unknown held row no change.
test.each([
  ['c', undefined, 'cab'],
  ['c', 'b', 'acb'],
  ['a', 'c', 'bac'],
  ['a', 'gone', 'bca'],
  ['x', 'b', 'abc'],
])('moving %s before %s', (held, before, order) => {
  expect(moveRouteItem(['a', 'b', 'c'], held, before).join('')).toBe(order)
})

test('the search looks at letters, not at their case or at spaces around them', () => {
  const rows = routeSidebarSections(COUNTS)[1]?.items ?? []
  const found = (query: string) => filterRouteItems(rows, query).map(({ label }) => label)
  expect(found('  ')).toEqual(['Lyon', 'Acme'])
  expect(found(' CM ')).toEqual(['Acme'])
  expect(found('paris')).toEqual([])
})
