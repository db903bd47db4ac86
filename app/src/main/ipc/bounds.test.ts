/*
 * Pins down what becomes of list sizes and offsets that a window sends in any shape.
 */
import { expect, test } from 'vitest'
import { clampBoardOffsets, clampLimit, draftListLimit } from './bounds.ts'

// Infinity gets the fallback like other values that are no finite number, while 5000 is cut to the
// ceiling. Fractions are cut off, not rounded.
test.each([
  [undefined, 25],
  [Number.NaN, 25],
  [Number.POSITIVE_INFINITY, 25],
  ['40', 25],
  [0, 1],
  [-7, 1],
  [2.9, 2],
  [5000, 1000],
])('a list of %o rows has %i', (asked, size) => {
  expect(clampLimit(asked, 25)).toBe(size)
})

test.each([
  [undefined, 100],
  [0, 1],
  [5000, 5000],
  [1e300, Number.MAX_SAFE_INTEGER],
])('a list of %o drafts has room for %i', (asked, size) => {
  expect(draftListLimit(asked)).toBe(size)
})

test('every column of the Board has an offset, whatever was sent', () => {
  const start = { needs_decision: 0, drafted: 0, waiting: 0, closed: 0 }
  expect(clampBoardOffsets(undefined)).toEqual(start)
  // An array is no record, so its 5 reaches no column.
  expect(clampBoardOffsets([5])).toEqual(start)
  expect(clampBoardOffsets({ needs_decision: -3, drafted: 7.8, waiting: 1e12, closed: '4', other: 1 })).toEqual({
    needs_decision: 0,
    drafted: 7,
    waiting: 2_147_483_647,
    closed: 0,
  })
})
