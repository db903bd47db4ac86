/** The corner of the panel, in px of the window. */
export interface MenuPlacement {
  readonly left: number
  readonly top: number
}

interface Size {
  readonly width: number
  readonly height: number
}

const MARGIN = 8 // kept clear of the window's edge

/** A menu that doesn't fit flips to the other side of the point. It is never pushed along the edge. */
export function placeMenu(at: { readonly x: number; readonly y: number }, panel: Size, window: Size): MenuPlacement {
  return {
    left: placeAlong(at.x, panel.width, window.width),
    top: placeAlong(at.y, panel.height, window.height),
  }
}

function placeAlong(at: number, length: number, available: number): number {
  const point = Math.min(Math.max(at, MARGIN), available - MARGIN) // a row may reach out of the window
  const fits = point + length + MARGIN <= available
  return fits ? point : Math.max(MARGIN, point - length)
}
