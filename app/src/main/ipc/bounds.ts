import type { BoardPageOffsetsView } from '#shared/views/board.ts'
import { asFields } from './arguments.ts'

/** The size of a list that a window asks for; the fallback when it asks for none. */
export function clampLimit(value: unknown, fallback: number): number {
  return bounded(value, 1, 1000) ?? fallback
}

/** Agents' drafts have no ceiling: a screen compares how many it got with how many there are. */
export function draftListLimit(value: unknown): number {
  return bounded(value, 1, Number.MAX_SAFE_INTEGER) ?? 100
}

export function clampBoardOffsets(offsets: unknown): Required<BoardPageOffsetsView> {
  const { needs_decision, drafted, waiting, closed } = asFields(offsets)
  const offset = (value: unknown) => asOffset(value) ?? 0
  return {
    needs_decision: offset(needs_decision),
    drafted: offset(drafted),
    waiting: offset(waiting),
    closed: offset(closed),
  }
}

/** The first row of a page. The store refuses a number that is larger than its own. */
export function asOffset(value: unknown): number | undefined {
  return bounded(value, 0, 2 ** 31 - 1)
}

/** Undefined for what is no number. */
function bounded(value: unknown, least: number, most: number): number | undefined {
  if (typeof value !== 'number' || !Number.isFinite(value)) return undefined
  return Math.min(Math.max(Math.trunc(value), least), most)
}
