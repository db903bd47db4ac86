/** In px. The rows stand edge to edge: the rule between two is drawn inside the upper one. */
export const ROW_HEIGHT = 40

/** Rows built beyond each edge, so that a fast scroll shows no gap. */
const OVERSCAN = 4

/** What the list shows of itself, in px. */
export interface Viewport {
  readonly top: number
  readonly height: number
}

/** The rows to build: from `start`, without `end`. */
export function visibleRows({ top, height }: Viewport, count: number): { start: number; end: number } {
  const lowest = Math.max(0, count * ROW_HEIGHT - height) // where the browser will put a list that has become shorter
  const from = Math.min(top, lowest)
  return {
    start: Math.max(0, Math.floor(from / ROW_HEIGHT) - OVERSCAN),
    end: Math.min(count, Math.ceil((from + height) / ROW_HEIGHT) + OVERSCAN),
  }
}
