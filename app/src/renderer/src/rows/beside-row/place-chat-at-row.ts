/** All in px of the window. */
export interface ChatRect {
  readonly top: number
  readonly right: number
  readonly bottom: number
  readonly left: number
  readonly width: number
  readonly height: number
}

export interface ChatSize {
  readonly width: number
  readonly height: number
}

/** Where a panel stands that belongs to a row: a chat, a form or a notice. */
export interface AnchoredChatBox {
  readonly top: number
  readonly left: number
  readonly side: 'below' | 'above'
  /** Where the panel points to its row. */
  readonly tailX: number
  /** A taller panel would cover its row. */
  readonly maxHeight: number
  /** What lies between the row and the panel, unless they touch. */
  readonly connector?: { readonly top: number; readonly height: number }
}

const MARGIN = 12 // to the window's edges
const GAP = 10 // to the row
const ROW_INSET = 20 // from the row's right edge
const TAIL_INSET = 48 // as above, for the tail
const TAIL_MARGIN = 22 // from the panel's corners
const MIN_HEIGHT = 100

/** Under the row, or over it near the end of the window, wherever the pointer was. */
export function placeChatAtRow(row: ChatRect, panel: ChatSize, viewport: ChatSize): AnchoredChatBox {
  const roomBelow = viewport.height - row.bottom - MARGIN
  const roomAbove = row.top - MARGIN
  const isBelow = roomBelow >= panel.height + GAP || roomBelow >= roomAbove
  const maxHeight = Math.floor(Math.max(MIN_HEIGHT, (isBelow ? roomBelow : roomAbove) - GAP))
  const height = Math.min(panel.height, maxHeight)

  const top = within(isBelow ? row.bottom + GAP : row.top - height - GAP, height, viewport.height)
  const isRowWider = row.width > panel.width + 2 * ROW_INSET
  const left = within(isRowWider ? row.right - panel.width - ROW_INSET : row.left, panel.width, viewport.width)
  const tailX = clamp(row.right - TAIL_INSET, left + TAIL_MARGIN, left + panel.width - TAIL_MARGIN)

  const distance = isBelow ? top - row.bottom : row.top - (top + height)
  const connector = distance > 0 ? { top: isBelow ? row.bottom : top + height, height: distance } : undefined
  return { top, left, side: isBelow ? 'below' : 'above', tailX, maxHeight, connector }
}

/** So that a panel which follows its row is drawn anew only when it moves. */
export function sameChatBox(previous: AnchoredChatBox | null, next: AnchoredChatBox): boolean {
  return JSON.stringify(previous) === JSON.stringify(next)
}

function within(start: number, length: number, available: number): number {
  return clamp(start, MARGIN, Math.max(MARGIN, available - length - MARGIN))
}

/** The low bound wins when the two cross. */
function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(value, high))
}
