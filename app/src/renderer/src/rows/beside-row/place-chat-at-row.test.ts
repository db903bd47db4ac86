/*
 * Checks where a panel is placed beside its row, and when two placements count as the same. Plain
 * numbers stand in for the row, panel and window, so no page is laid out.
 */
import { expect, test } from 'vitest'
import { type ChatRect, placeChatAtRow, sameChatBox } from './place-chat-at-row.ts'

const rect = (left: number, top: number, width: number, height: number): ChatRect => {
  return { left, top, width, height, right: left + width, bottom: top + height }
}
const size = (width: number, height: number) => ({ width, height })

// In the last case both sides have 38px, and the tie goes to below. The height is held at 100, so
// the top is pulled up from 160 to 200 - 100 - 12 = 88, over the row, and no connector is left.
test.each([
  [
    'stands under its row',
    [rect(20, 48, 1160, 134), size(420, 220), size(1200, 800)],
    { side: 'below', top: 192, left: 740, tailX: 1132, maxHeight: 596, connector: { top: 182, height: 10 } },
  ],
  [
    'stands over a row at the end of the window',
    [rect(20, 690, 1160, 52), size(420, 280), size(1200, 800)],
    { side: 'above', top: 400, left: 740, tailX: 1132, maxHeight: 668, connector: { top: 680, height: 10 } },
  ],
  [
    'is wider than its row',
    [rect(300, 100, 90, 60), size(360, 180), size(400, 600)],
    { side: 'below', top: 170, left: 28, tailX: 342, maxHeight: 418, connector: { top: 160, height: 10 } },
  ],
  [
    'has no room on either side',
    [rect(20, 50, 360, 100), size(300, 300), size(400, 200)],
    { side: 'below', top: 88, left: 60, tailX: 332, maxHeight: 100 },
  ],
] as const)('a panel that %s', (_case, [row, panel, viewport], box) => {
  // `toEqual` takes an undefined `connector` for a missing one.
  expect(placeChatAtRow(row, panel, viewport)).toEqual(box)
})

test('only another place counts as one', () => {
  const place = (top: number) => placeChatAtRow(rect(20, top, 1160, 52), size(420, 100), size(1200, 800))
  expect(sameChatBox(null, place(48))).toBe(false)
  expect(sameChatBox(place(48), place(48))).toBe(true)
  expect(sameChatBox(place(48), place(49))).toBe(false)
  const box = place(48)
  // Same place, but the connector's height is 3 instead of 10.
  expect(sameChatBox(box, { ...box, connector: { top: box.connector?.top ?? 0, height: 3 } })).toBe(false)
  expect(sameChatBox(box, { ...box, connector: undefined })).toBe(false)
})
