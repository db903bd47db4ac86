/*
 * Runs `placeMenu` on a panel 248 wide in a window of 1000 by 700, with a margin of 8.
 */
import { expect, test } from 'vitest'
import { placeMenu } from './menu-placement.ts'

// The exact fit is 744 + 248 + 8 = 1000. A point at 980 is first pulled up to 692, then flips to
// 692 - 300 = 392.
test.each([
  ['fits', { x: 100, y: 100 }, 300, { left: 100, top: 100 }],
  ['fits exactly', { x: 744, y: 392 }, 300, { left: 744, top: 392 }],
  ['flips left', { x: 900, y: 100 }, 300, { left: 652, top: 100 }],
  ['flips up', { x: 100, y: 650 }, 300, { left: 100, top: 350 }],
  ['is asked for below the window', { x: 100, y: 980 }, 300, { left: 100, top: 392 }],
  ['is asked for above the window', { x: 100, y: -60 }, 300, { left: 100, top: 8 }],
  ['fits on neither side', { x: 100, y: 300 }, 600, { left: 100, top: 8 }],
])('a menu that %s', (_, at, height, place) => {
  expect(placeMenu(at, { width: 248, height }, { width: 1000, height: 700 })).toEqual(place)
})
