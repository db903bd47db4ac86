/*
 * Runs `SidebarRepo` against a SQLite store in memory that is replaced before each test. The tests
 * of moving and editing lay out a few one-letter rows with `arrange`, act through the repo and
 * compare the compact string from `arrangement`, which checks the numbering on the way. The tests
 * of updates start from `seedEarlierVersion`, run `ensureBackfilled` with a `SettingsRepo` on the
 * same store, where the flags of finished backfills are kept, and compare the visible labels.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type Db, openStore } from '../../db/store.ts'
import { SettingsRepo } from './settings.ts'
import { SidebarRepo } from './sidebar.ts'
import { DEFAULT_LAYOUT } from './sidebar-layout.ts'

/**
 * Kept beside the repo so that tests can write rows directly and open a `SettingsRepo` on the same
 * store.
 */
let db: Db
let sidebar: SidebarRepo

beforeEach(() => {
  db = openStore({ file: ':memory:' })
  sidebar = new SidebarRepo(db)
})

/** One section a letter group: "ab c" has a section s0 with the rows a and b, and a section s1 with the row c. */
function arrange(layout: string): void {
  for (const [place, items] of layout.split(' ').entries()) {
    // The section has to exist before its rows, which refer to it by a foreign key.
    db.prepare(`INSERT INTO sidebar_section (id, title, position) VALUES (?, '', ?)`).run(`s${place}`, place)
    for (const [position, id] of [...items].entries()) {
      db.prepare(`INSERT INTO sidebar_item (id, section_id, label, position) VALUES (?, ?, '', ?)`).run(
        id,
        `s${place}`,
        position,
      )
    }
  }
}

/** The rows of each section, which must be numbered without a gap, as the sections must. */
function arrangement(): string {
  const sections = sidebar.layout()
  // `keys()` gives 0, 1, 2 and so on, so a gap, a duplicate or a start other than 0 fails here, in
  // whichever test asked for the arrangement.
  expect(sections.map(({ position }) => position)).toEqual([...sections.keys()])
  for (const { items } of sections) expect(items.map(({ position }) => position)).toEqual([...items.keys()])
  return sections.map(({ items }) => items.map(({ id }) => id).join('')).join(' ')
}

/**
 * Gives undefined, not an empty list, when there is no such section.
 */
const itemIds = (sectionId: string) =>
  sidebar
    .layout()
    .find(({ id }) => id === sectionId)
    ?.items.map(({ id }) => id)

test('a new store has the layout that it ships with, and a reset brings it back', () => {
  sidebar.ensureSeeded()
  const seeded = sidebar.layout()
  // Compares only the fields that the default layout names; the full row below covers those that
  // the seed leaves out, such as `meta` and `hidden`.
  expect(seeded).toMatchObject(DEFAULT_LAYOUT)
  expect(seeded[1].items[0]).toEqual({
    id: 'a-dec',
    sectionId: 'awaiting',
    label: 'Needs decision',
    position: 0,
    view: 'triage',
    focus: 'needs_decision',
    dot: 'decision',
    meta: null,
    hidden: 0,
  })
  expect(seeded[0]).toMatchObject({ collapsed: 0, small: 0, sortMode: 'manual' })
  // The shipped layout already has the present labels and the Drafts row, so the backfills must
  // find nothing to change in it.
  sidebar.ensureBackfilled(new SettingsRepo(db))
  expect(sidebar.layout()).toEqual(seeded)

  sidebar.removeSection('views')
  sidebar.removeItem('a-dec')
  // Seeding again must not bring back what the user removed. The section that is left moves up to
  // position 0; only a reset restores the rest.
  sidebar.ensureSeeded()
  expect(sidebar.layout()).toMatchObject([{ id: 'awaiting', position: 0 }])
  sidebar.reset()
  expect(sidebar.layout()).toEqual(seeded)
})

// The index counts the other rows without the moved one: a to 2 among b, c, d gives bcad. Too
// large an index means the end and a negative one the start, 1.9 counts as 1 and NaN as 0. An
// unknown section or row leaves everything as it was.
test.each([
  ['a', 's0', 2, 'bcad ef'],
  ['d', 's0', 0, 'dabc ef'],
  ['a', 's0', 10, 'bcda ef'],
  ['c', 's0', -3, 'cabd ef'],
  ['a', 's0', 1.9, 'bacd ef'],
  ['b', 's0', Number.NaN, 'bacd ef'],
  ['b', 's1', 1, 'acd ebf'],
  ['b', 's9', 1, 'abcd ef'],
  ['x', 's1', 1, 'abcd ef'],
])('moving row %s to section %s, index %d', (item, section, index, expected) => {
  arrange('abcd ef')
  sidebar.moveItem(item, section, index)
  expect(arrangement()).toBe(expected)
})

// The moved section takes the place of the one it is dropped on: coming from the left it lands
// behind it, from the right in front of it. Dropping it on itself, or using an unknown id at
// either end, changes nothing.
test.each([
  ['s0', 's3', 'b c d a'],
  ['s3', 's0', 'd a b c'],
  ['s1', 's3', 'a c d b'],
  ['s2', 's0', 'c a b d'],
  ['s1', 's2', 'a c b d'],
  ['s2', 's1', 'a c b d'],
  ['s0', 's0', 'a b c d'],
  ['s0', 's9', 'a b c d'],
  ['s9', 's0', 'a b c d'],
])('moving section %s onto %s', (from, to, expected) => {
  arrange('a b c d')
  sidebar.moveSection(from, to)
  expect(arrangement()).toBe(expected)
})

test('sections and rows are renamed, hidden and removed', () => {
  arrange('abc d')
  sidebar.patchSection('s0', { title: 'Mine' })
  sidebar.patchSection('s0', { collapsed: true, sortMode: 'alpha' })
  // An empty patch is allowed and must leave the earlier changes alone.
  sidebar.patchSection('s0', {})
  sidebar.renameItem('b', 'Bids')
  sidebar.toggleHidden('b')
  // Hidden and shown again, so c ends up visible while b, toggled once, stays hidden.
  sidebar.toggleHidden('c')
  sidebar.toggleHidden('c')
  expect(sidebar.layout()[0]).toMatchObject({
    title: 'Mine',
    collapsed: 1,
    sortMode: 'alpha',
    items: [{ hidden: 0 }, { label: 'Bids', hidden: 1 }, { hidden: 0 }],
  })
  // An empty title and a false are values to be written; a patch that tested for truthiness would
  // skip both.
  sidebar.patchSection('s0', { title: '', collapsed: false })
  sidebar.restoreHidden('s0')
  expect(sidebar.layout()[0]).toMatchObject({ title: '', collapsed: 0, items: [{}, { hidden: 0 }, {}] })
  // The cast gets a wrong mode past the type checker, to show that the database itself refuses it.
  expect(() => sidebar.patchSection('s0', { sortMode: 'size' as 'alpha' })).toThrow('CHECK')

  sidebar.removeItem('a')
  expect(arrangement()).toBe('bc d')
  sidebar.removeSection('s0')
  // Removing a section that is already gone does nothing and does not throw.
  sidebar.removeSection('s0')
  expect(arrangement()).toBe('d')
  // Counted in the table, since rows left without a section would not show up in the layout. Only
  // d may remain.
  expect(db.prepare('SELECT count(*) FROM sidebar_item').pluck().get()).toBe(1)
})

test('new sections and rows go to the end', () => {
  // 36 ** 3 is written 1000 in base 36, which makes the time part of the ids readable. As the
  // clock stands still, the two rows added to s0 can differ only in the last number.
  vi.useFakeTimers({ now: 36 ** 3 })
  arrange('ab')
  const section = sidebar.addSection()
  const items = [sidebar.addItem('s0'), sidebar.addItem('s0', 'Suppliers'), sidebar.addItem(section)]
  vi.useRealTimers()
  expect([section, ...items]).toEqual(['sec-1000-1', 's0-1000-3', 's0-1000-4', 'sec-1000-1-1000-1'])
  expect(itemIds('s0')).toEqual(['a', 'b', ...items.slice(0, 2)])
  expect(sidebar.layout()[0].items.slice(2)).toMatchObject([
    { label: 'Mail mirror shortcut', view: 'mail', dot: 'muted', position: 2 },
    { label: 'Suppliers', position: 3 },
  ])
  expect(sidebar.layout()[1]).toMatchObject({ title: 'New section', position: 1, sortMode: 'manual' })
  // A row for a section that doesn't exist is refused by the foreign key.
  expect(() => sidebar.addItem('gone')).toThrow('FOREIGN KEY')
})

/** A sidebar as earlier versions seeded it. */
function seedEarlierVersion(): void {
  // Has a case for each backfill: old labels, a row with no view, and system rows, of which
  // 'memory' is renamed and 'log' sits in the user's own section. Both go all the same, because id
  // and view decide, not label or place.
  db.exec(`
    INSERT INTO sidebar_section (id, title, position)
      VALUES ('views', 'Views', 0), ('awaiting', 'Awaiting me', 1), ('system', 'System', 2), ('mine', 'Mine', 3);
    INSERT INTO sidebar_item (id, section_id, label, position, view)
      VALUES ('mail', 'views', 'All mail', 0, 'mail'), ('triage', 'views', 'Triage', 1, 'triage'),
             ('cal', 'views', 'Due dates', 2, 'cal'), ('a-dec', 'awaiting', 'Decisions', 0, 'triage'),
             ('agents', 'system', 'Agents', 0, 'agents'), ('memory', 'system', 'What they know', 1, 'memory'),
             ('settings', 'system', 'Settings', 2, 'settings'), ('log', 'mine', 'Log', 0, 'log'),
             ('mine-1', 'mine', 'Suppliers', 1, NULL);
  `)
}

/**
 * Shows titles and labels in order without checking positions, so it also suits a sidebar whose
 * numbering has gaps.
 */
const labels = () => sidebar.layout().map(({ title, items }) => [title, ...items.map(({ label }) => label)])

test('a sidebar of an earlier version is brought up to date once', () => {
  const settings = new SettingsRepo(db)
  seedEarlierVersion()
  sidebar.ensureBackfilled(settings)
  // Triage is at 1, so Drafts goes to 2 and Calendar moves on to 3. The System section has lost
  // all its rows and goes too.
  expect(labels()).toEqual([
    ['Views', 'Mail mirror', 'Triage', 'Drafts', 'Calendar'],
    ['Triage queues', 'Needs decision'],
    ['Mine', 'Suppliers'],
  ])
  // Called only for its checks: the numbering must have no gaps after the removals and the
  // insertion.
  arrangement()
  expect(sidebar.layout()[0].items[2]).toMatchObject({ id: 'drafts', view: 'drafts', dot: 'draft', hidden: 0 })
  expect(sidebar.layout()[2].items[0]).toMatchObject({ id: 'mine-1', view: 'mail' })

  // Undoes two backfills by hand. 'Due dates' is exactly what the label backfill looks for, so
  // only the stored flags keep the second run from changing it again.
  sidebar.removeItem('drafts')
  sidebar.renameItem('cal', 'Due dates')
  sidebar.ensureBackfilled(settings)
  expect(labels()[0]).toEqual(['Views', 'Mail mirror', 'Triage', 'Due dates'])
})

test("the user's own words, rows and places survive an update", () => {
  seedEarlierVersion()
  sidebar.patchSection('awaiting', { title: 'Mine to decide' })
  sidebar.renameItem('mail', 'Everything')
  // The user's own row keeps the System section alive once the shipped rows are removed.
  sidebar.addItem('system', 'Servers')
  // With Triage outside Views there is no place behind it, so Drafts gets position 999.
  sidebar.moveItem('triage', 'mine', 0)
  sidebar.ensureBackfilled(new SettingsRepo(db))
  expect(labels()).toEqual([
    ['Views', 'Everything', 'Calendar', 'Drafts'],
    ['Mine to decide', 'Needs decision'],
    ['System', 'Servers'],
    ['Mine', 'Triage', 'Suppliers'],
  ])

  // The new row must go by the highest position: the number of rows, 3, would put it in front of
  // Drafts at 999.
  sidebar.addItem('views', 'Contracts') // behind the Drafts row, which stands far beyond the others
  expect(labels()[0]).toEqual(['Views', 'Everything', 'Calendar', 'Drafts', 'Contracts'])
})

test('a Drafts row is added neither twice nor without its section', () => {
  seedEarlierVersion()
  // The row sits in another section, yet it counts: the backfill looks for the id 'drafts' in the
  // whole sidebar.
  db.exec(`UPDATE sidebar_item SET id = 'drafts' WHERE id = 'mine-1'`)
  sidebar.ensureBackfilled(new SettingsRepo(db))
  expect(itemIds('views')).toEqual(['mail', 'triage', 'cal'])

  // Emptying `setting` also clears the flags, so the backfills run once more, this time without a
  // Views section to put Drafts in.
  db.exec('DELETE FROM setting; DELETE FROM sidebar_section')
  sidebar.addSection('Mine')
  sidebar.ensureBackfilled(new SettingsRepo(db))
  expect(labels()).toEqual([['Mine']])
})
