/*
 * Checks reordering by carrying it out on a small model of the store. Layouts are written as short
 * texts, a drop or step is turned into a Reorder, `after` applies its change and `undone` its
 * undo, and the result is compared as text again. So the tests check where things land and that
 * they come back, rather than the shape of the mutations. The last table checks the moves that
 * restore an order of sections.
 */
import { expect, test } from 'vitest'
import type { SidebarSection } from '#shared/views/sidebar.ts'
import { type Movable, type Reorder, reorderByDrop, reorderByStep } from './reorder.ts'
import { type SectionMove, sectionRestoreMoves } from './sidebar-undo.ts'

/** "one:ab two:c" has two sections of these rows. One named `vendors` is the list of routes on screen. */
function layoutOf(text: string): SidebarSection[] {
  return text.split(' ').map((part, position) => {
    // "three:" and a bare "three" both give a section without rows.
    const [id = '', rows = ''] = part.split(':')
    // One row per letter, with the letter as both id and label. Ids have to be unique over the
    // whole layout, since rows are looked up without their section.
    const items = [...rows].map((label) => {
      return {
        id: label,
        sectionId: id,
        label,
        position: 0,
        view: null,
        focus: null,
        dot: null,
        meta: null,
        hidden: 0,
      } as const
    })
    // The title is the id, so an expected note can be built from the id. The manual sort mode is
    // needed for rows to take a step.
    return { id, title: id, position, collapsed: 0, small: 0, sortMode: 'manual', items }
  })
}

/**
 * Reads the order of the arrays, not the `position` fields, which the helpers below don't update.
 */
function textOf(layout: readonly SidebarSection[]): string {
  return layout.map(({ id, items }) => `${id}:${items.map((item) => item.label).join('')}`).join(' ')
}

/** As the store does it: it takes the thing out first, then counts. */
function moved<Thing extends { readonly id: string }>(things: readonly Thing[], id: string, index: number): Thing[] {
  // An id that isn't there leaves the order as it is.
  const thing = things.find((other) => other.id === id)
  return thing ? things.filter((other) => other !== thing).toSpliced(index, 0, thing) : [...things]
}

/**
 * The target's index is taken before the section is lifted out. In "a b c d e", b moved to d gets
 * index 3; without b the rest is "a c d e", and b goes in behind d.
 */
function moveSection(layout: readonly SidebarSection[], { fromId, toId }: SectionMove): SidebarSection[] {
  return moved(
    layout,
    fromId,
    layout.findIndex(({ id }) => id === toId),
  )
}

function moveItem(layout: readonly SidebarSection[], itemId: string, toId: string, index: number): SidebarSection[] {
  const held = layout.flatMap(({ items }) => items).find(({ id }) => id === itemId)
  return layout.map((section) => {
    // Taken out of whichever section has it before it is put in, so the index counts the other
    // rows only. For "abc", moving a to index 1 leaves "bc" and gives "bac".
    const others = section.items.filter((item) => item !== held)
    return { ...section, items: held && section.id === toId ? others.toSpliced(index, 0, held) : others }
  })
}

function after(layout: readonly SidebarSection[], { change }: Reorder): SidebarSection[] {
  if (change.kind === 'moveSection') return moveSection(layout, change)
  if (change.kind === 'moveItem') return moveItem(layout, change.itemId, change.toSectionId, change.toIndex)
  return ordered(layout, change.sectionId, change.order)
}

/**
 * Takes the layout after the change, not the one before it, as an undo would find it.
 */
function undone(layout: readonly SidebarSection[], { undo }: Reorder): SidebarSection[] {
  if (undo.kind === 'stored-item') return moveItem(layout, undo.itemId, undo.sectionId, undo.index)
  if (undo.kind === 'route-items') return ordered(layout, undo.sectionId, undo.order)
  const current = layout.map(({ id }) => id)
  // Each move is applied to the result of the one before, so the order of the moves matters.
  return sectionRestoreMoves(undo.order, current).reduce(moveSection, [...layout])
}

function ordered(layout: readonly SidebarSection[], sectionId: string, order: readonly string[]): SidebarSection[] {
  // Sorts a copy, which keeps the shared LAYOUT intact from test to test. An id that is missing
  // from `order` would have index -1 and come first.
  const byOrder = (section: SidebarSection) =>
    section.items.toSorted((a, b) => order.indexOf(a.id) - order.indexOf(b.id))
  return layout.map((section) => (section.id === sectionId ? { ...section, items: byOrder(section) } : section))
}

const row = (id: string): Movable => ({ kind: 'item', id })
const heading = (id: string): Movable => ({ kind: 'section', id })

/**
 * Has a case for each rule: a list of routes between stored sections, and a section with no rows
 * to drop onto.
 */
const LAYOUT = layoutOf('one:abc vendors:xyz two:de three:')

test.each([
  ['a row, onto the next one', row('a'), row('b'), 'one:bac vendors:xyz two:de three:'],
  ['a row, onto the one before', row('c'), row('b'), 'one:acb vendors:xyz two:de three:'],
  ['a row, into another section', row('a'), row('e'), 'one:bc vendors:xyz two:dae three:'],
  ['a row, to the top', row('c'), heading('one'), 'one:cab vendors:xyz two:de three:'],
  ['a row, into an empty section', row('a'), heading('three'), 'one:bc vendors:xyz two:de three:a'],
  ['a route, before another', row('z'), row('y'), 'one:abc vendors:xzy two:de three:'],
  ['a route, to the top', row('y'), heading('vendors'), 'one:abc vendors:yxz two:de three:'],
])('%s is dropped and put back', (_what, held, target, result) => {
  // The cast is for the type alone: a null would make `after` throw, and so fail the case.
  const reorder = reorderByDrop(LAYOUT, held, target) as Reorder
  const changed = after(LAYOUT, reorder)
  expect(textOf(changed)).toBe(result)
  expect(reorder.note).toBe(`${held.id} moved.`)
  // The undo has to work on the changed layout and bring back the whole of it, not just the row.
  expect(textOf(undone(changed, reorder))).toBe(textOf(LAYOUT))
})

// Null comes from different rules here: a target of the wrong kind, a row and a route mixed, a
// place that is already held, or an id that is not in the layout. Dropping x on y asks for x
// before y, where it is.
test.each([
  ['a row on itself', row('a'), row('a')],
  ['the first row on its heading', row('a'), heading('one')],
  ['a row on a route', row('a'), row('x')],
  ['a row on the routes', row('a'), heading('vendors')],
  ['a route on a row', row('x'), row('a')],
  ['a route on a heading', row('x'), heading('one')],
  ['a route where it is', row('x'), row('y')],
  ['a section on a row', heading('one'), row('d')],
  ['a section on the routes', heading('one'), heading('vendors')],
  ['a section on itself', heading('one'), heading('one')],
  ['what has gone meanwhile', row('gone'), row('a')],
])('%s does nothing', (_what, held, target) => {
  expect(reorderByDrop(LAYOUT, held, target)).toBeNull()
})

// A step of a section passes over the routes: "two" goes up to the place of "one", not to that of
// "vendors". The ends of the list and the routes' own heading give null.
test.each([
  [row('b'), -1, 'one:bac vendors:xyz two:de three:'],
  [row('b'), 1, 'one:acb vendors:xyz two:de three:'],
  [row('a'), -1, null],
  [row('c'), 1, null],
  [row('x'), 1, 'one:abc vendors:yxz two:de three:'],
  [heading('two'), -1, 'two:de one:abc vendors:xyz three:'],
  [heading('three'), 1, null],
  [heading('vendors'), 1, null],
] as const)('a step moves %o by %i', (thing, delta, result) => {
  const reorder = reorderByStep(LAYOUT, thing, delta)
  // A null reorder comes through as null, so it can be compared with the expected null of the
  // table.
  expect(reorder && textOf(after(LAYOUT, reorder))).toBe(result)
  if (reorder) expect(reorder.note).toBe(`${thing.id} moved ${delta === 1 ? 'down' : 'up'}.`)
})

test('a row of a sorted section takes no step, which would not show', () => {
  const sorted = LAYOUT.map((section) => ({ ...section, sortMode: 'alpha' as const }))
  expect(reorderByStep(sorted, row('b'), 1)).toBeNull()
})

test('any section that is dropped on any other goes back', () => {
  const stored = layoutOf('a b c d e')
  // The routes stand in the middle, so an index counted on screen would be off by one for c, d and
  // e.
  const shown = stored.toSpliced(2, 0, ...layoutOf('vendors:xyz')) // of which the store knows nothing
  for (const held of stored) {
    for (const target of stored) {
      const reorder = reorderByDrop(shown, heading(held.id), heading(target.id))
      if (held === target || !reorder) continue
      const changed = after(stored, reorder)
      // Compared by identity, which works because the helper moves the section objects without
      // copying them. A dropped section takes the index that its target had, whichever way it
      // went.
      expect(changed.indexOf(held)).toBe(stored.indexOf(target))
      expect(undone(changed, reorder)).toEqual(stored)
    }
  }
})

// The saved order comes first, then the current one. In the last case x has gone and n is new:
// neither gets a move, and b is put back before a.
test.each([
  ['abc', 'abc', []],
  ['abc', 'bac', [{ fromId: 'a', toId: 'b' }]],
  ['xba', 'anb', [{ fromId: 'b', toId: 'a' }]],
])('the sections go back to %s from %s', (saved, current, moves) => {
  expect(sectionRestoreMoves([...saved], [...current])).toEqual(moves)
})
