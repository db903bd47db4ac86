import type { MouseEvent } from 'react'

/**
 * For a button whose next press takes back what this one does, or does it once more: the second click of a double click is no
 * press of its own.
 */
export function firstClick(act: () => void): (event: MouseEvent) => void {
  return ({ detail }) => {
    if (detail < 2) act()
  }
}
