/*
 * Checks number formats and the text they give together, by passing the result of `numberKind`
 * straight to `numberText`.
 */
import { expect, test } from 'vitest'
import { numberKind, numberText } from './number-text.ts'

const SECOND_OF_MARCH_2026 = 46_083

// -0.0208 days are -29.95 minutes, rounded to -30; the sign is written apart, as zero hours can't
// carry it.
test.each([
  [0, undefined, 12.5, '12.5'],
  [14, undefined, SECOND_OF_MARCH_2026, '2026-03-02'],
  [46, undefined, 1.5, '36:00'],
  [164, 'YYYY-MM-DD HH:MM', SECOND_OF_MARCH_2026 + 0.375, '2026-03-02 09:00'],
  [164, '[$-407]d. mmmm yyyy;@', SECOND_OF_MARCH_2026, '2026-03-02'],
  [164, 'h:mm AM/PM', 0.75, '18:00'],
  [164, '[h]:mm', -0.0625, '-1:30'],
  [164, '[h]:mm', -0.0208, '-0:30'],
  [164, '0.00 "days"', 7, '7'],
  [164, '_-* #,##0.00\\ _D_M_-', 7, '7'],
  [164, '[Red]0', 7, '7'],
  [14, undefined, 1e12, ''],
])('with format %i (%s) a cell shows %d as "%s"', (id, code, value, shown) => {
  expect(numberText(value, numberKind(id, code), false)).toBe(shown)
})

// Day 0 lies 1462 days later there, so the same date has a smaller number.
test('a workbook from an old Mac counts its days from 1904', () => {
  expect(numberText(SECOND_OF_MARCH_2026 - 1462, 'date', true)).toBe('2026-03-02')
})
