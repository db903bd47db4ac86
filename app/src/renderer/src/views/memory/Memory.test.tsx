/*
 * Drives the Memory screen through its buttons, against a fake bridge whose answers read and
 * change one shared list. Each test fills that list and renders through show, then presses buttons
 * and looks at the page, the list or the recorded calls. Replies come asynchronously, so a press
 * waits until the screen has settled. Some tests replace or hold an answer, to see what a refusal
 * or a late reply does to text that is being typed.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MemoryItem } from '#shared/views/memory.ts'
import { quietSystem } from '../../testing/quiet-system.ts'
import { Memory } from './Memory.tsx'

let bridge: FakeBridge
/** As the store lists them. */
let items: MemoryItem[]

/**
 * The first wording is also the id, and the id outlives an edit. A corrected statement is
 * therefore still addressed by its old words.
 */
const learned = (statement: string, more: Partial<MemoryItem> = {}): MemoryItem => ({
  id: statement,
  statement,
  category: 'vendor',
  source: 'Sent mail · Offer',
  confidence: 'medium',
  confirmed: false,
  useCount: 0,
  ...more,
})
/** The latest change comes first. */
const change = (id: string, more: Partial<MemoryItem>) => {
  // An unknown id gives an empty array here, so the list keeps its entries and nothing is added.
  const changed = items.filter((item) => item.id === id).map((item) => ({ ...item, ...more }))
  const all = [...changed, ...items.filter((item) => item.id !== id)]
  // What is unconfirmed goes before what is confirmed, and within its part the changed entry
  // leads.
  items = [...all.filter(({ confirmed }) => !confirmed), ...all.filter(({ confirmed }) => confirmed)]
}

beforeEach(() => {
  bridge = new FakeBridge({
    ...quietSystem(),
    memoryList: (category = 'all', _unconfirmedOnly, limit) =>
      items.filter((item) => category === 'all' || item.category === category).slice(0, limit),
    // The whole list is counted under vendor, the category that learned gives by default, so the
    // other tabs are empty.
    memoryCounts: () => ({
      total: items.length,
      unconfirmed: items.filter(({ confirmed }) => !confirmed).length,
      byCategory: { preference: 0, person: 0, vendor: items.length, precedent: 0 },
    }),
    memoryConfirm: (id) => change(id, { confirmed: true }),
    memoryEdit: (id, statement) => change(id, { statement, confirmed: true }),
    memoryDrop(id) {
      items = items.filter((item) => item.id !== id)
    },
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})
afterEach(() => {
  // Unmounting comes first, while the stubbed bridge is still there for whatever runs on the way
  // out.
  cleanup()
  vi.unstubAllGlobals()
})

/**
 * A timer fires after the promises that are already resolved, so replies of the bridge have
 * reached the state by then, and act flushes the drawing.
 */
const settle = () => act(() => new Promise((resolve) => setTimeout(resolve)))
async function show(...all: MemoryItem[]) {
  items = all
  render(<Memory status={undefined} onRefresh={() => {}} />)
  await settle()
}
const row = (statement: string) => screen.getByText(statement).closest('.memory-row') as HTMLElement
const press = async (name: string | RegExp, inside: HTMLElement = document.body) => {
  fireEvent.click(within(inside).getByRole('button', { name }))
  await settle()
}
const statements = () =>
  [...document.querySelectorAll('.memory-statement > p:first-child')].map((line) => line.textContent)

test('what the store refuses to drop comes back to its place, with the reason', async () => {
  await show(learned('Ana decides.'), learned('Ben pays.'), learned('Cleo signs.'))
  // Replaces the answer for this test alone, since beforeEach builds a new bridge.
  bridge.answers.memoryDrop = () => {
    throw new Error('The disk is full.')
  }
  await press('Drop', row('Ben pays.'))
  expect(statements()).toEqual(['Ana decides.', 'Ben pays.', 'Cleo signs.'])
  expect(screen.getByRole('alert').textContent).toContain('The disk is full.')
})

test('a correction that is being typed outlives what is done to other statements, and stands where it stood', async () => {
  const confirmed = { confirmed: true }
  await show(
    learned('Ana decides.'),
    learned('Ben pays.', confirmed),
    learned('Cleo signs.', confirmed),
    learned('Dora reads.', confirmed),
  )
  await press('Edit', row('Cleo signs.'))
  const field = screen.getByRole('textbox')
  expect(document.activeElement).toBe(field)
  fireEvent.change(field, { target: { value: 'Cleo signs on Fridays.' } })
  await press('Confirm', row('Ana decides.'))
  await press('Drop', row('Ben pays.'))
  // The very same element is expected, not just the same text: a field that was mounted again
  // would have lost caret and focus.
  expect(screen.getByDisplayValue('Cleo signs on Fridays.')).toBe(field)

  await press('Save')
  expect(statements()).toEqual(['Ana decides.', 'Cleo signs on Fridays.', 'Dora reads.'])
  // The field is gone after saving, so the focus has to land on the button that opened it.
  expect(document.activeElement).toBe(within(row('Cleo signs on Fridays.')).getByRole('button', { name: 'Edit' }))
  expect(bridge.calls('memoryEdit')).toEqual([['Cleo signs.', 'Cleo signs on Fridays.']])
})

test('what is typed while a correction is being stored stays', async () => {
  await show(learned('Ana decides.', { confirmed: true }), learned('Ben pays.', { confirmed: true }))
  // Held calls wait until the test answers them, in the order in which they were made.
  const edits = bridge.hold('memoryEdit')
  const type = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } })
  await press('Edit', row('Ana decides.'))
  type('Ana signs.')
  await press('Save')
  await press('Edit', row('Ben pays.'))
  type('Ben pays late.')
  // The first save is answered while the editor is on another statement, so it must not close that
  // one.
  edits[0].answer(undefined)
  await settle()
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Ben pays late.')
  await press('Save')
  type('Ben pays late, but pays.')
  // This time the statement is the same, but its draft has grown since Save was pressed, and that
  // too keeps the editor open.
  edits[1].answer(undefined)
  await settle()
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Ben pays late, but pays.')
})

test('whoever corrects a statement and then presses Confirm has confirmed the correction', async () => {
  await show(learned('Ana decides.'))
  fireEvent.contextMenu(row('Ana decides.'))
  // A row that waits has Confirm in place of Edit, so its correction begins in the context menu.
  fireEvent.click(screen.getByRole('menuitem', { name: /^Nearly/ }))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Ana decides, and Ben pays.' } })
  await press('Confirm')
  expect(items).toMatchObject([{ statement: 'Ana decides, and Ben pays.', confirmed: true }])
  // The stored words equal the draft, so the editor closes.
  expect(screen.queryByRole('textbox')).toBeNull()
})

test('a long list is shown page by page, and begins anew with each tab', async () => {
  await show(...Array.from({ length: 1400 }, (_, place) => learned(`Statement ${place}.`)))
  const shown = () => document.querySelectorAll('.memory-row').length
  const pages = [shown()]
  while (screen.queryByRole('button', { name: 'Load more memory' })) {
    await press('Load more memory')
    pages.push(shown())
  }
  // The number shown doubles until the limit of 1,000 cuts off 1,600. Of 1,400 entries 400 are
  // then still out of reach, so a note takes the place of the button.
  expect(pages).toEqual([200, 400, 800, 1000])
  screen.getByText(/^Showing the first 1,000 entries/)
  // This tab is active already, and choosing it again still goes back to the first page.
  await press(/^All/)
  expect(shown()).toBe(200)
  await press(/^People/)
  screen.getByText('No people yet')
})
