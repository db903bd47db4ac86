import type { BoardColumnView, BoardPageOffsetsView } from '#shared/views/board.ts'

/** How many cards each column shows at once. */
export const BOARD_PAGE = 10

/**
 * Takes a column whose page is no longer there to its last one. When all pages are there, it gives the very same offsets.
 */
export function clampPageOffsets(
  offsets: BoardPageOffsetsView,
  columns: readonly BoardColumnView[],
): BoardPageOffsetsView {
  const moved = columns.flatMap(({ stage, count }) => {
    const last = lastOffset(count)
    return (offsets[stage] ?? 0) > last ? [[stage, last]] : []
  })
  return moved.length === 0 ? offsets : { ...offsets, ...Object.fromEntries(moved) }
}

/** Where the last page of so many cards begins. */
export function lastOffset(count: number): number {
  return Math.floor(Math.max(0, count - 1) / BOARD_PAGE) * BOARD_PAGE
}
