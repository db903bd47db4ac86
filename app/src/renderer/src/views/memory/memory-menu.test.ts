/*
 * Checks which entries the menu of a statement offers, how they are worded, and what warning
 * stands by the last one.
 */
import { expect, test, vi } from 'vitest'
import { buildMemoryMenu, type MemoryMenuTarget } from './memory-menu.ts'

const actions = { confirm: vi.fn(), edit: vi.fn(), forget: vi.fn() }

const items = (more: Partial<MemoryMenuTarget>, busy = false) => {
  const target = {
    id: 'm1',
    statement: 'Ana decides.',
    confirmed: false,
    confidence: 'low',
    useCount: 0,
    ...more,
  } as const
  // Separators are left out, so places in the result count real entries only.
  return buildMemoryMenu(target, { busy }, actions).filter((item) => item.kind === 'item')
}

test('what waits for the user can be confirmed, and all can be corrected and forgotten', () => {
  expect(items({})).toMatchObject([
    { label: 'Yes, that is right', hint: 'low' },
    { label: 'Nearly — let me fix it…' },
    { label: 'Forget this', danger: true },
  ])
  // Once confirmed, the first entry goes and the wording of the second changes.
  expect(items({ confirmed: true }).map(({ label }) => label)).toEqual(['Correct the wording…', 'Forget this'])
  expect(items({}, true).every(({ disabled }) => disabled)).toBe(true)
})

test.each([
  [0, 'Deleted for good. There is no undo for this one.'],
  [1, 'Deleted for good. Agents have used this 1 time.'],
  [4, 'Deleted for good. Agents have used this 4 times.'],
])('before one that was used %i times is forgotten, the menu warns', (useCount, note) => {
  // Forgetting is the last entry. The three cases cover no use, the singular and the plural.
  expect(items({ useCount }).at(-1)?.note).toBe(note)
})
