/*
 * Checks the range of rows to build for a scroll position, including the extra rows and the limits
 * of the list.
 */
import { expect, test } from 'vitest'
import { visibleRows } from './visible-rows.ts'

test.each([
  ['a part of a long list', { top: 400, height: 600 }, 100, [6, 29]],
  ['rows that are cut at both edges', { top: 410, height: 600 }, 100, [6, 30]],
  ['the beginning', { top: 0, height: 640 }, 200, [0, 20]],
  ['all of a short list', { top: 0, height: 640 }, 12, [0, 12]],
  ['nothing', { top: 0, height: 640 }, 0, [0, 0]],
  ['a list that was longer when it was scrolled', { top: 7400, height: 600 }, 30, [11, 30]],
])('the rows of %s', (_, viewport, count, [start, end]) => {
  // In the last case 30 rows are 1200 px high, so top 7400 becomes 600: 15 - 4 gives 11, and 30 +
  // 4 is cut to 30.
  expect(visibleRows(viewport, count)).toEqual({ start, end })
})
